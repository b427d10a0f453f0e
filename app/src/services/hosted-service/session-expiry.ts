import { prepareToLeave } from '../../environment/browser/page-leaving';
import { forgetIdentity } from './stored-identity';

let hasExpired = false;

/**
 * The service no longer knows this browser. The page begins again with the sign-in; the same person finds
 * the mail that is here already, and what was written meanwhile.
 */
export function sessionExpired(): void {
  if (hasExpired) return;
  hasExpired = true;
  forgetIdentity();
  void prepareToLeave().then(() => location.reload());
}
