import { readFileSync } from 'node:fs';
import { join } from 'node:path';

/** The settings as they lie on disk, for what must be known before they are loaded. */
export function storedSettings(configDirPath: string): Record<string, any> | undefined {
  try {
    return JSON.parse(readFileSync(join(configDirPath, 'config.json'), 'utf8'))['*'];
  } catch {
    return undefined; // a missing or broken file gets its own message later
  }
}
