/** The thread of `Checkpoints`. */
import { parentPort, workerData } from 'node:worker_threads';
import Sqlite from 'better-sqlite3';

/** Whoever wants to write waits while the rest is copied, so it is worth that only now and then. */
const LONG_LOG = 8000;

const sqlite = new Sqlite(workerData as string, { timeout: 1000 });
sqlite.pragma('synchronous = NORMAL');

parentPort!.on('message', () => {
  try {
    const [{ log }] = sqlite.pragma('wal_checkpoint(PASSIVE)') as [{ readonly log: number }];
    // Writers that never pause would make the log grow without end.
    if (log > LONG_LOG) sqlite.pragma('wal_checkpoint(RESTART)');
  } catch {
    // Another engine is at it, or the file is damaged, which the engine itself will notice.
  }
});
