import { keptStorage } from '../platform/kept-storage';

/** What this client has put on the mail servers, and where: it outlives the window and the account. */
const PUBLISHED = 'quenby.sieve.published.';
/** Where the script went to. */
const HOST = 'quenby.sieve.host.';

interface PlaceOfRules {
  readonly accountId: string;
  /** Undefined while the account is unknown. */
  readonly host: string | undefined;
}

/** Whether the account's mail still lies where its rules were published. */
export function isWherePublished({ accountId, host }: PlaceOfRules): boolean {
  return host === undefined || host === keptStorage.getItem(HOST + accountId);
}

/** The script that was last published where the account's mail lies; null when none was. */
export function publishedScript(place: PlaceOfRules): string | null {
  return isWherePublished(place) ? keptStorage.getItem(PUBLISHED + place.accountId) : null;
}

export function notePublishedScript(accountId: string, script: string): void {
  keptStorage.setItem(PUBLISHED + accountId, script);
}

export function notePlaceOfRules(accountId: string, host: string): void {
  keptStorage.setItem(HOST + accountId, host);
}

export function forgetPublishedScript(accountId: string): void {
  keptStorage.removeItem(PUBLISHED + accountId);
  keptStorage.removeItem(HOST + accountId);
}
