import type { APIError } from '../../flux/errors';
import { makeRequest } from '../../flux/quenby-api-request';

/** One of the person's mailboxes, as the hosted service lists it. */
export interface HostedMailbox {
  /** The service's own, which is not that of the account here. */
  readonly accountId: string;
  readonly emailAddress: string;
  readonly displayName?: string;
}

/** One that the person may add to their mail, and has not. */
export interface AvailableMailbox {
  readonly id: number;
  readonly emailAddress: string;
  /** The name of its owner's account. */
  readonly account?: string;
}

const AVAILABLE = { server: 'identity', path: '/v1/mailboxes/available' } as const;

export async function fetchServerMailboxes(): Promise<readonly HostedMailbox[]> {
  const list = await refreshedList().catch((error: APIError) => {
    if (error.statusCode !== 404 && error.statusCode !== 405) throw error;
    return makeRequest({ server: 'identity', path: '/v1/accounts' });
  });
  // Taken for "no mailboxes", it would cost the person all accounts with their mail.
  if (!Array.isArray(list)) throw new Error('fetchServerMailboxes - the answer was no list');
  return list;
}

function refreshedList(): Promise<unknown> {
  return makeRequest({ server: 'identity', method: 'POST', path: '/v1/accounts/refresh' });
}

export async function fetchAvailable(): Promise<readonly AvailableMailbox[]> {
  const list = await makeRequest(AVAILABLE);
  return Array.isArray(list) ? list : [];
}

/** From then on the service lists it among the person's own. */
export async function addToMyMail(id: number): Promise<void> {
  await makeRequest({ ...AVAILABLE, method: 'POST', body: { id } });
}
