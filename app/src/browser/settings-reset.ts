import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** Tells the next start what went wrong. */
const FAILURE_FILE = 'reset-failure.txt';

/**
 * Deletes all that a configuration directory holds. Engines, windows and settings write to it as long
 * as the program runs, so this must be the last thing that it does.
 */
export function emptyConfigDir(configDirPath: string): void {
  const failures: Error[] = [];
  for (const name of readdirSync(configDirPath)) {
    try {
      rmSync(join(configDirPath, name), { recursive: true, force: true, maxRetries: 5 });
    } catch (error) {
      failures.push(error as Error);
    }
  }
  const [first] = failures;
  if (first) writeFileSync(join(configDirPath, FAILURE_FILE), first.message);
}

/** Why the directory could not be emptied before this start. Tells it once. */
export function takeResetFailure(configDirPath: string): string | null {
  const path = join(configDirPath, FAILURE_FILE);
  try {
    const reason = readFileSync(path, 'utf8');
    rmSync(path);
    return reason;
  } catch {
    return null; // it was emptied, or nobody wanted that
  }
}
