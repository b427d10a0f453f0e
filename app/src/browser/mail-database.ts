import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';

const FILES = ['larchfield.db', 'larchfield.db-wal', 'larchfield.db-shm'];
const RETRY_MS = 150;

/** Deletes the local copy of all mail. Nobody may have it open any more. */
export async function deleteDatabase(configDirPath: string): Promise<void> {
  await Promise.all(FILES.map(name => deleteFileWithRetry(join(configDirPath, name))));
}

/** Never fails: a file that cannot be deleted is left where it is in the end. */
export async function deleteFileWithRetry(path: string, retries = 5): Promise<void> {
  if (!existsSync(path)) return;
  try {
    await rm(path, { force: true });
  } catch (error) {
    if (retries === 0) return;
    console.error(`File Error: ${(error as Error).message} - retrying in 150msec`);
    await setTimeout(RETRY_MS);
    await deleteFileWithRetry(path, retries - 1);
  }
}
