import { announcement, type Account } from 'quenby-exports';
import type { PageId } from './first-page';
import type { ShownFailure } from './forms/connect-failure';

/** How pages move the setup along. The store has changed when a call returns. */
export const OnboardingActions = {
  moveToPreviousPage: announcement<[]>(),
  /** `failure`: why the person has to go there. */
  moveToPage: announcement<[page: PageId, failure?: ShownFailure]>(),
  setAccount: announcement<[account: Account]>(),
  /** "other-imap", or the name of a provider. */
  chooseAccountProvider: announcement<[choice: string]>(),
  /** For an account that has proved to work. */
  finishAndAddAccount: announcement<[account: Account]>(),
};
