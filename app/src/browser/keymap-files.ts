import { readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** The keymaps that come with the program: path below their folder to text. */
export function shippedKeymaps(resourcePath: string): Record<string, string> {
  const folder = join(resourcePath, 'keymaps');
  const names = readdirSync(folder, { recursive: true, encoding: 'utf8' });
  return Object.fromEntries(
    names
      .filter(name => name.endsWith('.json'))
      .map(name => [name, readFileSync(join(folder, name), 'utf8')]),
  );
}

/** The person's own keymap, which begins empty. Null when there can be none. */
export function userKeymap(configDirPath: string): string | null {
  const path = join(configDirPath, 'keymap.json');
  try {
    // Only when it is missing: somebody may be writing to it at this moment.
    writeFileSync(path, '{}', { flag: 'wx', mode: 0o600 });
  } catch {
    // It is there, or the folder takes no files.
  }
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return null;
  }
}
