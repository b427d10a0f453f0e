import { renameSync, writeFileSync } from 'node:fs';
import { generateTempId } from '../flux/models/utils/temporary-ids';

/** Replaces a file in one step: whoever reads it finds the old content or the new, never half. */
export function atomicWriteFileSync(filepath: string, content: string, mode = 0o600): void {
  const temporary = `${filepath}.${generateTempId()}.bak`;
  // On the disk before it takes the other's place: a power failure would otherwise leave neither.
  writeFileSync(temporary, content, { mode, flush: true });
  renameSync(temporary, filepath);
}
