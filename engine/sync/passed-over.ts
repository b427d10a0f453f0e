import type { Engine } from '../engine';
import type { FolderJSON } from '../model-json';

/** Raise it when more messages can be read than before: those that were passed over get a chance. */
const READER_VERSION = 1;

/** Notes a message that cannot be read. It is tried again after an update of the program. */
export function passOver(
  { log, store }: Engine,
  { id: folderId, path }: FolderJSON,
  uid: number,
  cause: unknown,
): void {
  log.write(`A message in ${path} cannot be read and is passed over`, cause);
  store.database.run(
    'INSERT OR REPLACE INTO EnginePassedOver (folderId, uid, readerVersion) VALUES (?, ?, ?)',
    folderId,
    uid,
    READER_VERSION,
  );
}

/** The messages of a folder that this version of the program need not try again. */
export function passedOver({ store }: Engine, folderId: string): number[] {
  return store.database
    .all<{ uid: number }>(
      'SELECT uid FROM EnginePassedOver WHERE folderId = ? AND readerVersion >= ?',
      folderId,
      READER_VERSION,
    )
    .map(({ uid }) => uid);
}
