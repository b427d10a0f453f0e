import type { MailAccount } from './mailboxes';

/**
 * Puts the person's mailboxes into the settings, where the client looks for its accounts. What the person
 * has set for one of them stays.
 */
export function seedAccounts(found: readonly MailAccount[]): void {
  const { config } = AppEnv;
  const stored: readonly { id: string; name?: string }[] = config.get('accounts') ?? [];
  const records = found.map(({ accountId: id, emailAddress, displayName }) => {
    const known = stored.find(account => account.id === id);
    const name = known?.name || displayName || emailAddress;
    // The service speaks with all servers in the same way, whoever runs them.
    return { provider: 'imap', settings: {}, ...known, id, emailAddress, name };
  });
  const isKnown = ({ id }: { readonly id: string }) => stored.some(account => account.id === id);
  // Else only the account switcher would lead to a mailbox that the person has just been given.
  if (!records.every(isKnown)) showAllAccounts();
  config.set('accounts', records);
  config.set('accountsVersion', (Number(config.get('accountsVersion')) || 0) + 1);
}

/** In place of the mailbox that was in view last. */
function showAllAccounts(): void {
  delete AppEnv.savedState.perspective;
  delete AppEnv.savedState.sidebarAccountIds;
}
