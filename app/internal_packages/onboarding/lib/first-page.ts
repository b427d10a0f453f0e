import { KestovaMailboxes, type Account } from 'quenby-exports';

export type PageId =
  | 'welcome'
  | 'kestova-sign-in'
  | 'kestova-mailboxes'
  | 'account-settings'
  | 'account-settings-imap'
  | 'account-onboarding-success'
  | 'initial-preferences';

export interface SetupStart {
  /** The one whose sign-in is to be renewed. */
  readonly existingAccount?: Account;
  readonly addingAccount?: boolean;
  readonly hasService: boolean;
  readonly hasIdentity: boolean;
  readonly hasAccounts: boolean;
}

/** The pages that the window begins with: the last is shown, and "Back" leads to those before it. */
export function firstPage(start: SetupStart): readonly PageId[] {
  const { existingAccount, addingAccount, hasService, hasIdentity, hasAccounts } = start;
  if (existingAccount) {
    const isHosted = KestovaMailboxes.isKestovaHosted(existingAccount);
    if (isHosted && hasService) return ['kestova-sign-in'];
    const hasServersOfItsOwn = existingAccount.provider === 'imap' && !isHosted;
    return hasServersOfItsOwn
      ? ['account-settings', 'account-settings-imap']
      : ['account-settings'];
  }
  if (!hasService) return ['account-settings'];
  if (addingAccount) return ['kestova-sign-in'];
  return hasIdentity && !hasAccounts ? ['kestova-mailboxes'] : ['welcome'];
}
