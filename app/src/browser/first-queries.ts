import { readFileSync } from 'node:fs';
import { join } from 'node:path';

/** What the main window has written down for its next start. */
export function firstQueries(configDirPath: string): readonly string[] {
  try {
    const texts: unknown = JSON.parse(
      readFileSync(join(configDirPath, 'first-queries.json'), 'utf8'),
    );
    return Array.isArray(texts) ? texts.filter(text => typeof text === 'string') : [];
  } catch {
    return []; // the very first start, or a file that was cut off
  }
}
