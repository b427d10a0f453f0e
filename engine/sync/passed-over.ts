import type { Engine } from '../engine';
import type { FolderJSON } from '../model-json';

/** In seconds. The server may have been mended meanwhile, or this program. */
const BEFORE_NEXT_TRY = 24 * 3600;

/** A message that could not be read. */
export interface PassedOver {
  readonly folderId: string;
  readonly uid: number;
}

/** Notes a message that cannot be read. It is tried again after a day, alone. */
export function passOver(
  { log, store }: Engine,
  { id: folderId, path }: FolderJSON,
  uid: number,
  cause: unknown,
): void {
  log.write(`A message in ${path} cannot be read and is passed over`, cause);
  store.database.run(
    'INSERT OR REPLACE INTO EnginePassedOver (folderId, uid, triedAt) VALUES (?, ?, ?)',
    ...[folderId, uid, now()],
  );
}

/** The messages of a folder that are not to be read with others. */
export function passedOver({ store }: Engine, folderId: string): number[] {
  return store.database
    .all<{ uid: number }>('SELECT uid FROM EnginePassedOver WHERE folderId = ?', folderId)
    .map(({ uid }) => uid);
}

/** One whose next try is due. From now on it has been tried, whatever ends that. */
export function takeDue({ account, store }: Engine): PassedOver | undefined {
  return store.database.get<PassedOver>(
    `UPDATE EnginePassedOver SET triedAt = ? WHERE (folderId, uid) = (
        SELECT folderId, uid FROM EnginePassedOver
          WHERE abs(? - triedAt) > ? AND folderId IN (SELECT id FROM EngineFolder WHERE accountId = ?)
          LIMIT 1)
      RETURNING folderId, uid`,
    ...[now(), now(), BEFORE_NEXT_TRY, account.id],
  );
}

export function forgetPassedOver({ store }: Engine, { folderId, uid }: PassedOver): void {
  store.database.run('DELETE FROM EnginePassedOver WHERE folderId = ? AND uid = ?', folderId, uid);
}

function now(): number {
  return Math.floor(Date.now() / 1000);
}
