/** Who is signed in to the hosted service in this browser. The desktop keeps its identity elsewhere. */
export interface StoredIdentity {
  /** Proves to the service who is asking. */
  readonly token: string;
  readonly emailAddress: string;
  readonly firstName: string;
  readonly lastName: string;
}

const KEY = 'quenby.identity';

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

export function forgetIdentity(): void {
  localStorage.removeItem(KEY);
}
