import type {} from '../../global/app-env';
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
  // The sign-in itself has no environment yet, and nothing to lose.
  if (globalThis.AppEnv) AppEnv.reload();
  else location.reload();
}
