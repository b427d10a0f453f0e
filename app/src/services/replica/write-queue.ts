import type { BrowserDatabase } from '../browser-database';

let last: Promise<unknown> = Promise.resolve();

/**
 * Everything that changes the replica goes through here, one after the other: all share one connection,
 * and would else stand in each other's transactions. Nothing that runs here may wait for its own turn.
 *
 * @param tell of what has been written, before the next one writes
 */
export function writeInTurn<T>(
  webDb: BrowserDatabase,
  write: () => Promise<T>,
  tell?: (written: T) => Promise<void>,
): Promise<T> {
  const turn = async () => {
    const written = await inTransaction(webDb, write);
    await tell?.(written);
    return written;
  };
  const written = last.then(turn, turn);
  last = written.catch(() => {});
  return written;
}

/** Reads of the person's clicks come between its steps, so each should be short. */
export async function inTransaction<T>(
  webDb: BrowserDatabase,
  write: () => Promise<T>,
): Promise<T> {
  await webDb.exec('BEGIN');
  try {
    const result = await write();
    await webDb.exec('COMMIT');
    return result;
  } catch (error) {
    // A full disk has ended it already.
    await webDb.exec('ROLLBACK').catch(() => {});
    throw error;
  }
}
