import { randomBytes } from 'node:crypto';
import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { profilePathIn } from '../../../host/chromium-profile';

/** More than Chromium writes before it opens the storage of its pages. */
const NEEDED_BYTES = 16_000_000;

export const keptStoragePath = (configDirPath: string) => join(configDirPath, 'kept-storage.json');

/**
 * On a full disk Chromium throws the storage of its pages away as it starts. At the first start after an update from a
 * version without the file, the mail rules lie nowhere else: then this fails, and Chromium is not to start.
 */
export function requireRoomForStorage(configDirPath: string): void {
  if (existsSync(keptStoragePath(configDirPath)) || !existsSync(profilePathIn(configDirPath)))
    return;
  const trial = join(configDirPath, 'room.tmp');
  try {
    // Random, since some file systems store zeros without using any room.
    writeFileSync(trial, randomBytes(NEEDED_BYTES));
  } finally {
    rmSync(trial, { force: true });
  }
}
