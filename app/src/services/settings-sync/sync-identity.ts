import { IdentityStore } from '../../flux/stores/identity-store';
import { isBrowser } from '../../platform/current-platform';
import { identityOfPage } from '../hosted-service/stored-identity';

/** Whose settings are kept in step. */
export interface SyncIdentity {
  readonly token: string;
  /** Their address in lower case. */
  readonly person: string;
}

/** Null when nobody is signed in. */
export function identityOfSync(): SyncIdentity | null {
  const identity = isBrowser() ? identityOfPage() : IdentityStore.identity();
  if (!identity?.token) return null;
  return { token: identity.token, person: (identity.emailAddress ?? '').toLowerCase() };
}
