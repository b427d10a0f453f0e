import { isHash } from '../../flux/models/utils/plain-objects';

const STATE_KEY = 'quenby.settingsSync.v2.';

/** What this device and the service have last agreed on. */
export interface AgreedSettings {
  /** The text of each value, by the setting's key. */
  synced: Record<string, string>;
  /** Up to where the service's changes have been read. Missing before the first time. */
  cursor?: string;
}

export function readAgreed(person: string): AgreedSettings {
  try {
    const stored = JSON.parse(localStorage.getItem(STATE_KEY + person)!);
    if (isHash(stored?.synced)) return stored;
  } catch {
    // Then everything is compared anew.
  }
  return { synced: {} };
}

export function saveAgreed(person: string, agreed: AgreedSettings): void {
  try {
    localStorage.setItem(STATE_KEY + person, JSON.stringify(agreed));
  } catch {
    // The next start compares more than it needs to.
  }
}
