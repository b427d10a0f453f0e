export const MAX_ATTEMPTS = 3;
export const WINDOW_MS = 10 * 60_000;

/** When it was tried to sign in, by address. Providers lock mailboxes after too many wrong passwords. */
const attempts = new Map<string, readonly number[]>();

/** Whether another attempt is in order now. It counts as made then. */
export function signInAttemptAllowed(
  address: string | undefined,
  now = performance.now(),
): boolean {
  const key = keyOf(address);
  const recent = (attempts.get(key) ?? []).filter(time => now - time < WINDOW_MS);
  const isAllowed = recent.length < MAX_ATTEMPTS;
  attempts.set(key, isAllowed ? [...recent, now] : recent);
  return isAllowed;
}

/** For one that did not get as far as a password, which no provider counts. */
export function forgetLastSignInAttempt(address: string | undefined): void {
  const key = keyOf(address);
  attempts.set(key, attempts.get(key)?.slice(0, -1) ?? []);
}

export function forgetSignInAttempts(address: string | undefined): void {
  attempts.delete(keyOf(address));
}

function keyOf(address = ''): string {
  return address.trim().toLowerCase();
}
