import { keptStorage } from '../../../platform/kept-storage';

/** Everybody whom the person has told us not to warn about. All windows share the list. */
const KEY = 'recipientWarningBlacklist';

export function isWarningSilenced(email: string): boolean {
  return silenced().includes(email);
}

export function silenceWarningsFor(emails: readonly string[]): void {
  keptStorage.setItem(KEY, JSON.stringify([...silenced(), ...emails]));
}

export function forgetSilencedWarnings(): void {
  keptStorage.removeItem(KEY);
}

function silenced(): readonly string[] {
  return JSON.parse(keptStorage.getItem(KEY) ?? '[]');
}
