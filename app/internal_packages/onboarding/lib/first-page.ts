import { KESTOVA_PRESET, type Account } from 'quenby-exports';

export type PageId =
  | 'account-settings'
  | 'account-settings-imap'
  | 'account-onboarding-success'
  | 'initial-preferences';

export interface SetupStart {
  /** The one whose sign-in is to be renewed. */
  readonly existingAccount?: Account;
  readonly addingAccount?: boolean;
  readonly hasIdentity: boolean;
  readonly hasAccounts: boolean;
}

/** The pages that the window begins with: the last is shown, and "Back" leads to those before it. */
export function firstPage(start: SetupStart): readonly PageId[] {
  const { existingAccount } = start;
  const isHosted = existingAccount?.settings.imap_host?.toLowerCase() === KESTOVA_PRESET;
  if (existingAccount?.provider === 'imap' && !isHosted) {
    return ['account-settings', 'account-settings-imap'];
  }
  // The hosted service will have pages of its own for the other ways to begin.
  return ['account-settings'];
}
