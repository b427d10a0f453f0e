import { prepareToLeave, reloadPage } from '../../environment/browser/page-leaving';
import { forgetToken } from './stored-identity';

/** Kept for the next page of this tab only. */
const EXPIRED_KEY = 'quenby.sessionExpired';

let hasExpired = false;

/**
 * The service no longer knows this browser. The page begins again with the sign-in; the same person finds
 * the mail that is here already, and what was written meanwhile.
 */
export function sessionExpired(): void {
  if (hasExpired) return;
  hasExpired = true;
  forgetToken();
  sessionStorage.setItem(EXPIRED_KEY, 'true');
  void prepareToLeave().then(reloadPage);
}

/** For whoever signs out: the page must not load again before it has deleted the mail. */
export function expectRefusals(): void {
  hasExpired = true;
}

/** Whether this page follows one whose session had expired. True only once. */
export function takeExpiredSession(): boolean {
  const isFollowing = sessionStorage.getItem(EXPIRED_KEY) !== null;
  sessionStorage.removeItem(EXPIRED_KEY);
  return isFollowing;
}
