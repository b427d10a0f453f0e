import { announcement, type Account } from 'quenby-exports';
import type { PageId } from './first-page';

/** How pages move the setup along. The store has changed when a call returns. */
export const OnboardingActions = {
  moveToPreviousPage: announcement<[]>(),
  moveToPage: announcement<[page: PageId]>(),
  setAccount: announcement<[account: Account]>(),
  /** "other-imap", or the name of a provider. */
  chooseAccountProvider: announcement<[choice: string]>(),
  /** For an account that has proved to work. */
  finishAndAddAccount: announcement<[account: Account]>(),
};
