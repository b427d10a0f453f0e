import type { BrowserDatabase } from '../browser-database';

let last: Promise<unknown> = Promise.resolve();

/**
 * Everything that changes the replica goes through here, one after the other: all share one connection,
 * and would else stand in each other's transactions. Nothing that runs here may wait for its own turn.
 */
export function writeInTurn<T>(webDb: BrowserDatabase, write: () => Promise<T>): Promise<T> {
  const turn = () => inTransaction(webDb, write);
  const written = last.then(turn, turn);
  last = written.catch(() => {});
  return written;
}

/** Reads of the person's clicks come between its steps, so each should be short. */
async function inTransaction<T>(webDb: BrowserDatabase, write: () => Promise<T>): Promise<T> {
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
