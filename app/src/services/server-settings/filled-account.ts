import type { Account, AccountSettings } from '../../flux/models/account';

/** Settings as others write them down: a port may still be text. */
export type FoundSettings = Readonly<Record<string, unknown>>;

/** The person's passwords are part of what is found. The one for sending is seldom another. */
export function passwordsOf({ settings }: Account): FoundSettings {
  const { imap_password, smtp_password } = settings;
  return { imap_password, smtp_password: smtp_password || imap_password };
}

/** Completes the account, in which nothing changes that it has already. */
export function filledAccount(account: Account, found: FoundSettings): Account {
  const filled = account.clone();
  filled.settings = { ...found, ...account.settings } as AccountSettings;
  return filled;
}
