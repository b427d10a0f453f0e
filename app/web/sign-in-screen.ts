import { localized } from '../src/intl';
import { deliverSignOut } from '../src/services/hosted-service/late-sign-out';
import { takeExpiredSession } from '../src/services/hosted-service/session-expiry';
import { describeSignInError } from '../src/services/hosted-service/sign-in-error';
import {
  storedIdentity,
  type StoredIdentity,
} from '../src/services/hosted-service/stored-identity';
import {
  beginKestovaSignIn,
  completeKestovaSignIn,
  parseCallback,
} from '../src/services/hosted-service/web-sign-in';
import { bootElement, setStatus } from './boot-card';

/** Resolves with whoever is signed in. Otherwise the page leaves for the service's sign-in. */
export async function identityOfVisitor(): Promise<StoredIdentity> {
  let identity = storedIdentity();
  let failure: unknown = null;
  const callback = parseCallback(location.href);
  if (callback) {
    // Loading the page again must not bring the spent code a second time.
    history.replaceState(null, '', '/');
    setStatus(localized('Finishing signing in…'));
    try {
      const completed = await completeKestovaSignIn(callback);
      identity = completed.identity;
      history.replaceState(null, '', completed.returnTo);
    } catch (error) {
      // Somebody has gone back to an old address.
      if (identity) console.warn('[quenby] sign-in callback ignored:', error);
      else failure = error;
    }
  }
  if (identity) return identity;
  setStatus(
    takeExpiredSession()
      ? localized('You were signed out. Sign in again to go on: what you wrote is still here.')
      : localized('One Kestova account for your portal and your mail.'),
  );
  return signInScreen(failure);
}

/** Never resolves. */
function signInScreen(initialError: unknown): Promise<never> {
  const button = bootElement<HTMLButtonElement>('kestova-signin');
  const label = localized('Sign in with Kestova');
  button.textContent = label;
  showSignInError(initialError);
  void deliverSignOut();
  window.addEventListener('online', () => void deliverSignOut());
  button.addEventListener('click', async () => {
    button.disabled = true;
    button.textContent = localized('Taking you to Kestova…');
    showSignInError(null);
    try {
      await deliverSignOut();
      await beginKestovaSignIn();
    } catch (error) {
      button.disabled = false;
      button.textContent = label;
      showSignInError(error);
    }
  });
  // Who comes back with the browser's own button finds the page as it was left.
  window.addEventListener('pageshow', ({ persisted }) => {
    if (!persisted) return;
    button.disabled = false;
    button.textContent = label;
  });
  bootElement('portal-signin').hidden = false;
  button.focus();
  // Who has just made their account has nothing to decide here.
  if (location.hash === '#sign-in') {
    history.replaceState(null, '', '/');
    button.click();
  }
  return new Promise(() => {});
}

function showSignInError(error: unknown) {
  const line = bootElement('signin-error');
  line.replaceChildren();
  if (error === null) return;
  const { message, link } = describeSignInError(error);
  line.append(message);
  if (!link) return;
  const anchor = document.createElement('a');
  Object.assign(anchor, { href: link.href, target: '_blank', rel: 'noopener noreferrer' });
  anchor.textContent = link.label;
  line.append(document.createElement('br'), anchor);
}
