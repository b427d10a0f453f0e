import { tellApplication } from '../platform/application-requests';
import { keptStorage, type KeptEntries } from '../platform/kept-storage';

/** Puts what the main process holds in the place of what Chromium has been able to write down. */
export function restoreKeptStorage(held: KeptEntries | null): void {
  const keys = keptStorage.keys();
  if (!held) {
    const stored = keys.map(key => [key, localStorage.getItem(key)!]);
    tellApplication('kept-storage:begin', Object.fromEntries(stored));
    return;
  }
  for (const key of keys) if (!Object.hasOwn(held, key)) localStorage.removeItem(key);
  for (const [key, value] of Object.entries(held)) {
    try {
      if (localStorage.getItem(key) !== value) localStorage.setItem(key, value);
    } catch (error) {
      // The storage is too small for it. The window has to start all the same.
      console.warn(`[kept-storage] ${key} could not be restored:`, error);
    }
  }
}
