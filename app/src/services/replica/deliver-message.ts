import type { ClientMessage } from '../../flux/models/engine-protocol';
import type { File } from '../../flux/models/file';
import { deliverWaitingFiles, isWaitingFile } from '../../flux/stores/attachments/waiting-files';
import { localized } from '../../intl';
import { askService, isRefusedForGood, mailPath } from '../hosted-service/ask-service';
import { identityOfPage } from '../hosted-service/stored-identity';

const MOST_ATTEMPTS = 4;
const BETWEEN_ATTEMPTS_MS = 1500;
/** Browsers let requests of this size go on when their page is gone, and refuse larger ones. */
const LARGEST_TO_OUTLIVE_PAGE = 60_000;

/** What the person has done and the service has not heard of yet. */
let underWay = 0;
const leaving: (() => void)[] = [];

/** Whether the page can go without taking something with it. Else it calls back. */
export function mayLeave(callBack: () => void): boolean {
  if (underWay > 0) leaving.push(callBack);
  return underWay === 0;
}

/** The service will never take it. */
export class TaskRefused extends Error {}

/** The service has no room for it. Its message is for people. */
export class ServiceFull extends Error {}

interface DeliveryOptions {
  /** Those of the draft that the message is about: the service must have them first. */
  readonly files?: readonly File[];
  readonly onFailure?: () => void;
  /** Asked before each new attempt. */
  readonly isWanted?: () => boolean;
}

/** Tries a few times, for as long as a restart of the service takes. */
export async function deliver(
  accountId: string,
  message: ClientMessage,
  { files = [], onFailure, isWanted = () => true }: DeliveryOptions = {},
): Promise<void> {
  if (!identityOfPage()) throw new Error('not signed in');
  const body = JSON.stringify(message);
  const size = new Blob([body]).size;
  const isWish = message.type.endsWith('-task');
  if (isWish) underWay += 1;
  try {
    for (let attempt = 1; ; attempt++) {
      // Many small ones at once are refused as well, and go the ordinary way the next time.
      const keepalive = attempt === 1 && size < LARGEST_TO_OUTLIVE_PAGE;
      const missing = files.some(isWaitingFile) && (await bringFiles(accountId, files));
      if (missing === null && !isWanted()) return;
      const failure = missing || (await post(accountId, body, keepalive));
      if (!failure) return;
      onFailure?.();
      if (!failure.isPassing) throw failure.error;
      // At once: what comes meanwhile, such as a connection, could no longer be heard of.
      if (attempt === MOST_ATTEMPTS) throw failure.error;
      await new Promise(resolve => setTimeout(resolve, BETWEEN_ATTEMPTS_MS * attempt));
      if (!isWanted()) return;
    }
  } finally {
    if (isWish) underWay -= 1;
    if (underWay === 0) for (const callBack of leaving.splice(0)) callBack();
  }
}

async function bringFiles(accountId: string, files: readonly File[]) {
  try {
    await deliverWaitingFiles(accountId, files);
    return null;
  } catch (error) {
    return { error, isPassing: true };
  }
}

async function post(accountId: string, body: string, keepalive: boolean) {
  try {
    const path = mailPath(accountId, 'tasks');
    const answer = await askService(path, { method: 'POST', body, keepalive });
    // Until it is read, browsers count the request among those that outlive their page, and soon refuse more.
    await answer.text().catch(() => '');
    const { ok, status } = answer;
    if (ok) return null;
    if (status === 507) {
      const error = new ServiceFull(localized('The disk of the mail service is full.'));
      return { error, isPassing: true };
    }
    const message = `task POST: HTTP ${status}`;
    if (isRefusedForGood(status)) return { error: new TaskRefused(message), isPassing: false };
    return { error: new Error(message), isPassing: status !== 401 };
  } catch (error) {
    return { error, isPassing: true };
  }
}
