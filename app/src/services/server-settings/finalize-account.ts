import { DrovanProcess } from '../../drovan-process';
import type { Account } from '../../flux/models/account';
import { IdentityStore } from '../../flux/stores/identity-store';
import { idForAccount } from './account-id';

/** Proves the account's settings by letting the sync engine sign in with them once. */
export async function finalizeAndValidateAccount(account: Account): Promise<Account> {
  const { settings } = account;
  for (const host of ['imap_host', 'smtp_host'] as const) {
    if (settings[host]) settings[host] = settings[host].trim();
  }
  account.id = await idForAccount(account.emailAddress, settings);
  if (settings.email) settings.username ||= settings.email;
  for (const port of ['imap_port', 'smtp_port'] as const) {
    // Providers' own files give them as text.
    if (settings[port]) settings[port] = Number(settings[port]);
  }
  if (account.label.includes('@')) account.label = account.emailAddress;

  const engine = new DrovanProcess();
  engine.account = account;
  engine.identity = IdentityStore.identity();
  await engine.test();
  account.authedAt = new Date();
  return account;
}
