/**
 * Reads a mailbox for a browser, beside the service's own thread: a large one takes seconds. Posts one
 * piece for each message that it gets, and null at the end.
 */
import { parentPort, workerData } from 'node:worker_threads';
import Sqlite from 'better-sqlite3';
import type { SnapshotMarker } from './snapshot-marker';
import { snapshotPieces } from './snapshot-rows';

const { path, after } = workerData as { path: string; after?: Omit<SnapshotMarker, 'head'> };
const database = new Sqlite(path, { readonly: true });
// One state of the mailbox, whatever the engine does meanwhile.
database.exec('BEGIN');
const pieces = snapshotPieces(database, after);

parentPort!.on('message', () => {
  const { value, done } = pieces.next();
  parentPort!.postMessage(done ? null : value);
  if (!done) return;
  database.close();
  parentPort!.close();
});
