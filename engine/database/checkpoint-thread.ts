/** The thread of `Checkpoints`. */
import { parentPort, workerData } from 'node:worker_threads';
import Sqlite from 'better-sqlite3';
import { isLogLongerThan, LONG_LOG } from './log-size';

/** In milliseconds. Somebody's click waits as well while this waits for those who read. */
const PATIENCE = 250;

const path = workerData as string;
const sqlite = new Sqlite(path, { timeout: PATIENCE });
sqlite.pragma('synchronous = NORMAL');

parentPort!.on('message', () => {
  try {
    sqlite.pragma('wal_checkpoint(PASSIVE)');
    // Writers that never pause would make the log grow without end, and nobody else makes its file shorter.
    if (isLogLongerThan(LONG_LOG, path)) sqlite.pragma('wal_checkpoint(TRUNCATE)');
  } catch {
    // Another engine is at it, or the file is damaged, which the engine itself will notice.
  }
  parentPort!.postMessage('');
});
