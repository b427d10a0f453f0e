import { Account } from '../../flux/models/account';
import { makeRequest } from '../../flux/quenby-api-request';
import { IdentityStore } from '../../flux/stores/identity-store';
import { localized } from '../../intl';
import { hostOfWindow } from '../../platform/current-platform';
import { expandAccountWithCommonSettings } from '../server-settings/expand-account';
import { finalizeAndValidateAccount } from '../server-settings/finalize-account';
import type { HostedMailbox } from './mailbox-lists';

const LONGEST_LABEL = 64;

/** By which the person knows this computer again when they shut one out. */
export function deviceLabel(): string {
  const name = hostOfWindow()?.boot.hostName;
  return (name ? `Quenby on ${name}` : 'Quenby desktop').slice(0, LONGEST_LABEL);
}

/**
 * Makes an account that has proved to work, and is still to be added.
 *
 * @param password of this mailbox for this computer; without it the service is asked for one
 */
export async function buildKestovaAccount(
  mailbox: HostedMailbox,
  password?: string,
): Promise<Account> {
  const { emailAddress } = mailbox;
  const imap_password = password ?? (await newPassword(mailbox));
  const account = new Account({
    name: nameFor(mailbox),
    emailAddress,
    provider: 'imap',
    settings: { imap_password },
  });
  return finalizeAndValidateAccount(
    await expandAccountWithCommonSettings(account, { kestovaOnly: true }),
  );
}

export function notReadyYet(): Error {
  return new Error(localized('The mailbox is not ready yet. Try again in a minute.'));
}

async function newPassword({ accountId }: HostedMailbox): Promise<string> {
  const { password } = await makeRequest({
    server: 'identity',
    method: 'POST',
    path: `/v1/accounts/${encodeURIComponent(accountId)}/device-credential`,
    body: { deviceLabel: deviceLabel() },
  });
  if (!password) throw notReadyYet();
  return password;
}

function nameFor({ displayName, emailAddress }: HostedMailbox): string {
  const { firstName, lastName } = IdentityStore.identity() ?? {};
  const nameOfPerson = [firstName, lastName].filter(Boolean).join(' ');
  return displayName || nameOfPerson || emailAddress.split('@')[0]!;
}
