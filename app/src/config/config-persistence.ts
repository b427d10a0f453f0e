import type { JSONObject } from './key-paths';

/**
 * Whoever keeps the one settings object: the main process, or the browser's storage. Every call has
 * done its work when it returns.
 */
export interface ConfigPersistence {
  /** The settings as JSON. Fails when there are none. */
  getRawValuesString(): string;
  setRawValue(keyPath: string, value: unknown): void;
  /**
   * Replaces everything that was last read. False when somebody else has changed it meanwhile:
   * nothing is stored then, and the caller reads and tries again.
   */
  setSettings(settings: JSONObject): boolean;
  /** Tells of settings that came from elsewhere. */
  onChange?(listener: (settings: JSONObject) => void): void;
}
