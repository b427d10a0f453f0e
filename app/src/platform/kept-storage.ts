import { tellApplication } from './application-requests';
import { hostOfWindow } from './current-platform';

/**
 * What the person would miss and nobody could make again: their mail rules, what has become of these, and which
 * warnings are silenced.
 */
const KEPT = /^(MailRules-|quenby\.(rules|sieve)\.|recipientWarningBlacklist$)/;

/** By key. */
export type KeptEntries = Readonly<Record<string, string>>;

export const isKept = (key: string) => KEPT.test(key);

/**
 * The page's storage, for these entries. Chromium writes it down once a minute, and begins anew when the disk is
 * full. So on the desktop the main process has them in a file, from which the next start takes them.
 */
export const keptStorage = {
  keys(): string[] {
    return Object.keys(localStorage).filter(isKept);
  },

  getItem(key: string): string | null {
    return localStorage.getItem(key);
  },

  setItem(key: string, value: string): void {
    tell(key, value);
    localStorage.setItem(key, value);
  },

  removeItem(key: string): void {
    tell(key, null);
    localStorage.removeItem(key);
  },
};

function tell(key: string, value: string | null): void {
  if (hostOfWindow()) tellApplication('kept-storage:change', { [key]: value });
}
