import { renameSync, rmSync, writeFileSync } from 'node:fs';
import { generateTempId } from '../flux/models/utils/temporary-ids';

/** Replaces a file in one step: whoever reads it finds the old content or the new, never half. */
export function atomicWriteFileSync(filepath: string, content: string, mode = 0o600): void {
  const temporary = `${filepath}.${generateTempId()}.bak`;
  try {
    // On the disk before it takes the other's place: a power failure would otherwise leave neither.
    writeFileSync(temporary, content, { mode, flush: true });
    renameSync(temporary, filepath);
  } catch (error) {
    // On a full disk each try would leave one, and take from the room that is made.
    rmSync(temporary, { force: true });
    throw error;
  }
}
