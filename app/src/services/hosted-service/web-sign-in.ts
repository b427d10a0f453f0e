import { WEB_CLIENT_ID } from '../../config/service-addresses';
import { localized } from '../../intl';
import {
  authorisationURL,
  exchangeCode,
  newSignInSecrets,
  type SignInSecrets,
} from './authorisation-code';
import { SignInError } from './sign-in-error';
import { storeIdentity, type StoredIdentity } from './stored-identity';

/** The page leaves for the service's sign-in, and comes back here. */
const CALLBACK_PATH = '/auth/callback';
const PENDING = 'quenby.signin.pending';
const PENDING_MAX_AGE_MS = 30 * 60 * 1000;

/** What the page leaves behind when it goes. */
interface PendingSignIn extends SignInSecrets {
  readonly redirectUri: string;
  /** A path of this site. */
  readonly returnTo: string;
  readonly createdAt: number;
}

/** What the service has the page come back with. */
export interface SignInCallback {
  readonly code?: string;
  readonly state?: string;
  readonly error?: string;
  readonly hint?: string;
  readonly errorDescription?: string;
}

/** Leaves the page. Fails only before that. */
export async function beginKestovaSignIn(): Promise<void> {
  const { pathname, search } = location;
  location.assign(await prepareKestovaSignIn({ returnTo: pathname + search }));
}

/** Gives the address of the service's sign-in. */
export async function prepareKestovaSignIn({
  returnTo,
  now = Date.now(),
}: { returnTo?: string; now?: number } = {}): Promise<string> {
  if (!isSecureContext) {
    throw new SignInError(
      'generic',
      localized(
        'Signing in needs a protected connection. Open this page at an address that begins with https://',
      ),
    );
  }
  const pending: PendingSignIn = {
    ...newSignInSecrets(),
    redirectUri: location.origin + CALLBACK_PATH,
    returnTo: safeReturnPath(returnTo),
    createdAt: now,
  };
  sessionStorage.setItem(PENDING, JSON.stringify(pending));
  return authorisationURL({ ...pending, clientId: WEB_CLIENT_ID }, pending);
}

/** Null for every other address. */
export function parseCallback(address: string): SignInCallback | null {
  const { pathname, searchParams } = new URL(address);
  if (pathname.replace(/\/+$/, '') !== CALLBACK_PATH) return null;
  const valueOf = (name: string) => searchParams.get(name) || undefined;
  return {
    code: valueOf('code'),
    state: valueOf('state'),
    error: valueOf('error'),
    hint: valueOf('hint'),
    errorDescription: valueOf('error_description'),
  };
}

/** Stores the identity. */
export async function completeKestovaSignIn(
  callback: SignInCallback,
  now = Date.now(),
): Promise<{ readonly identity: StoredIdentity; readonly returnTo: string }> {
  // Every callback uses it up, also one that leads to nothing.
  const pending = takePending(now);
  if (callback.error) throw refusalOf(callback);
  const { code, state } = callback;
  if (!pending || !state || !isSame(state, pending.state)) {
    throw new SignInError('state', 'state mismatch');
  }
  if (!code) {
    throw new SignInError('generic', 'Kestova did not return a sign-in code. Please try again.');
  }
  const { redirectUri, verifier } = pending;
  const { id, token, emailAddress, firstName, lastName } = await exchangeCode<StoredIdentity>(
    { clientId: WEB_CLIENT_ID, redirectUri },
    { code, verifier },
  );
  const identity = { id, token, emailAddress, firstName, lastName };
  storeIdentity(identity);
  return { identity, returnTo: safeReturnPath(pending.returnTo) };
}

function refusalOf({ error, hint, errorDescription }: SignInCallback): SignInError {
  if (hint === 'two_factor_required' || hint === 'security_key_required') {
    return new SignInError('security-setup', 'security setup required');
  }
  if (error === 'invalid_scope') return new SignInError('no-mail-access', error);
  if (error === 'access_denied') return new SignInError('cancelled', error);
  const reason = errorDescription ?? error;
  return new SignInError('generic', `Kestova could not sign you in (${reason}). Please try again.`);
}

function takePending(now: number): PendingSignIn | null {
  const text = sessionStorage.getItem(PENDING);
  sessionStorage.removeItem(PENDING);
  try {
    const pending = JSON.parse(text!);
    if (!pending?.state || !pending.verifier) return null;
    return now - pending.createdAt > PENDING_MAX_AGE_MS ? null : pending;
  } catch {
    return null;
  }
}

/** Takes as long wherever they differ. */
function isSame(one: string, other: string): boolean {
  let difference = one.length ^ other.length;
  for (let index = 0; index < Math.min(one.length, other.length); index++) {
    difference |= one.charCodeAt(index) ^ other.charCodeAt(index);
  }
  return difference === 0;
}

/** Stays on this site, and does not come back a second time. */
function safeReturnPath(path: unknown): string {
  const isHere = typeof path === 'string' && /^\/(?![/\\])/.test(path);
  return isHere && !path.startsWith(CALLBACK_PATH) ? path : '/';
}
