import type { Engine } from '../engine';
import type { FileJSON } from '../model-json';
import { isCached } from './cached-files';
import { FilesOnServer } from './fetch-file';

/** A file that is to be sent is neither here nor on the server. */
export class FileMissing extends Error {}

/**
 * Fetches files of other messages that are about to be sent on: a forward names those it found. Returns all that are
 * here then.
 */
export async function fetchMissingFiles(
  engine: Engine,
  files: readonly FileJSON[],
  isNeeded: (file: FileJSON) => boolean = () => true,
): Promise<FileJSON[]> {
  let source: FilesOnServer | undefined;
  const found: FileJSON[] = [];
  for (const file of files) {
    if (!(await isCached(engine.configDir, file))) {
      if (!source || source.messageId !== file.messageId) {
        source = new FilesOnServer(engine, file.messageId, 'task');
      }
      if (!(await source.fetch(file))) {
        if (!isNeeded(file)) continue;
        throw new FileMissing(`The attachment “${file.filename}” could not be found.`);
      }
    }
    found.push(file);
  }
  return found;
}
