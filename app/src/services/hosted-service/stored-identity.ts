/** Who is signed in to the hosted service in this browser. The desktop keeps its identity elsewhere. */
export interface StoredIdentity {
  /** Random, and known to the person alone: it signs their drafts. */
  readonly id: string;
  /** Proves to the service who is asking. */
  readonly token: string;
  readonly emailAddress: string;
  readonly firstName: string;
  readonly lastName: string;
}

const KEY = 'quenby.identity';

/**
 * Whom this page belongs to. Somebody else can sign in in another tab, and is the one in the storage then.
 * Undefined until the page has begun for somebody.
 */
let ofPage: StoredIdentity | null | undefined;

/** Null when nobody is, also for a record that cannot be read. */
export function storedIdentity(): StoredIdentity | null {
  try {
    const identity = JSON.parse(localStorage.getItem(KEY)!);
    return identity?.token ? identity : null;
  } catch {
    return null;
  }
}

export function storeIdentity(identity: StoredIdentity, storage: Storage = localStorage): void {
  storage.setItem(KEY, JSON.stringify(identity));
}

/** From now on the page asks in this person's name alone. */
export function beginPageFor(identity: StoredIdentity): void {
  ofPage = identity;
}

/** In whose name the page asks. Null when nobody is signed in, or no longer. */
export function identityOfPage(): StoredIdentity | null {
  return ofPage === undefined ? storedIdentity() : ofPage;
}

/** False once the person has signed out in another tab, also when they, or somebody else, came back. */
export function isPageCurrent(): boolean {
  return storedIdentity()?.token === identityOfPage()?.token;
}

/** The service no longer takes the page's token. Whoever has signed in here since stays signed in. */
export function forgetToken(): void {
  if (isPageCurrent()) localStorage.removeItem(KEY);
  ofPage = null;
}

/**
 * Somebody else stays signed in.
 *
 * @returns the tokens that the person has here: each tab can have signed them in
 */
export function forgetPerson(): readonly string[] {
  const [own, stored] = [identityOfPage(), storedIdentity()];
  ofPage = null;
  if (!own) return [];
  if (!stored || !isSamePerson(own, stored)) return [own.token];
  localStorage.removeItem(KEY);
  return [...new Set([own.token, stored.token])];
}

function isSamePerson(one: StoredIdentity, other: StoredIdentity): boolean {
  if (one.token === other.token) return true;
  const [address, otherAddress] = [one, other].map(each => each.emailAddress?.toLowerCase());
  return Boolean(address) && address === otherAddress;
}
