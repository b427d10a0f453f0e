import type { ConfigPersistence } from './config-persistence';
import { setValueForKeyPath, type JSONObject } from './key-paths';

const PREFIX = 'quenby.config.';

/** The settings of one person in this browser. */
export class BrowserConfigPersistence implements ConfigPersistence {
  private readonly key: string;

  constructor(personKey: string) {
    this.key = PREFIX + personKey;
  }

  getRawValuesString(): string {
    return JSON.stringify(this.read());
  }

  setRawValue(keyPath: string, value: unknown): void {
    const settings = this.read();
    setValueForKeyPath(settings, keyPath, value);
    this.write(settings);
  }

  setSettings(settings: JSONObject): boolean {
    this.write(settings);
    return true;
  }

  private read(): JSONObject {
    return readSettings(this.key);
  }

  private write(settings: JSONObject) {
    try {
      localStorage.setItem(this.key, JSON.stringify(settings));
    } catch (error) {
      console.error('[quenby] could not persist config:', error);
    }
  }
}

/** Whose settings this browser has. */
export function peopleWithSettings(): readonly string[] {
  const keys = Object.keys(localStorage).filter(key => key.startsWith(PREFIX));
  return keys.map(key => key.slice(PREFIX.length));
}

/** What is stored for the person, for those who need it before there is a configuration. */
export function storedSettings(personKey: string): JSONObject {
  return readSettings(PREFIX + personKey);
}

/** Never empty: the configuration takes that for a fault. */
function readSettings(key: string): JSONObject {
  try {
    const settings = JSON.parse(localStorage.getItem(key)!);
    return { '*': {}, ...Object(settings) };
  } catch {
    return { '*': {} };
  }
}
