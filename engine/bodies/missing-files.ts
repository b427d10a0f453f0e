import type { Engine } from '../engine';
import type { FileJSON } from '../model-json';
import { isCached } from './cached-files';
import { FilesOnServer } from './fetch-file';

/** A file that is to be sent is neither here nor on the server. */
export class FileMissing extends Error {}

/** Fetches files of other messages that are about to be sent on: a forward names those it found. */
export async function fetchMissingFiles(engine: Engine, files: readonly FileJSON[]): Promise<void> {
  let source: FilesOnServer | undefined;
  for (const file of files) {
    if (await isCached(engine.configDir, file)) continue;
    if (!source || source.messageId !== file.messageId) {
      source = new FilesOnServer(engine, file.messageId, 'task');
    }
    if (await source.fetch(file)) continue;
    throw new FileMissing(`The attachment “${file.filename}” could not be found.`);
  }
}
