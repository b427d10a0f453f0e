import { readdirSync } from 'node:fs';

/** What lies in a folder, sorted. Nothing when it cannot be read, most often because there is none. */
export function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder).sort();
  } catch {
    return [];
  }
}
