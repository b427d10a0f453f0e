import { REPLICA_FOLDER } from '../src/services/browser-database';
import {
  DAMAGED,
  pathOf,
  unlink,
  type FilePool,
  type OpenDatabase,
  type Sqlite,
} from './file-pool';
import { deleteMailOfOthers } from './former-replicas';

/** A replica, and what SQLite needs beside it for a while. */
const FILES_OF_REPLICA = 4;

const POOL = {
  name: 'quenby-opfs',
  directory: REPLICA_FOLDER,
  initialCapacity: 8,
  // Otherwise the second try would only repeat the first one's failure.
  forceReinitIfPreviouslyFailed: true,
};

/** The worker of a page that has just gone still holds its files for a while. */
const WAITS_MS = [0, 150, 300, 600, 1000, 1500, 2000];

/** Changes are written beside the file first, and reach the disk in larger steps. */
const SETTINGS = `
  PRAGMA locking_mode = exclusive;
  PRAGMA journal_mode = wal;
  PRAGMA synchronous = normal;
  PRAGMA cache_size = -65536;
  PRAGMA temp_store = memory;`;

/** Opens the replica among the files that the browser keeps for this site. */
export async function openReplicaFile(
  sqlite: Sqlite,
  dbName: string,
): Promise<{ pool: FilePool; database: OpenDatabase }> {
  let failure: unknown;
  for (const wait of WAITS_MS) {
    await new Promise(resolve => setTimeout(resolve, wait));
    try {
      // A pool that finds one of its files in use deletes them all.
      await expectFreeFiles();
      const pool = await sqlite.installOpfsSAHPoolVfs(POOL);
      const path = pathOf(dbName);
      // Room for what several people have left here. On a full disk there is none, and mostly enough already.
      await pool.reserveMinimumCapacity(pool.getFileCount() + FILES_OF_REPLICA).catch(() => {});
      await deleteMailOfOthers(pool, path);
      return { pool, database: openIn(pool, path) };
    } catch (error) {
      failure = error;
      // Private windows of some browsers keep no files, however long one waits.
      if ((error as Error).name === 'SecurityError') break;
    }
  }
  throw failure;
}

/** Fails while another worker holds one of them. */
async function expectFreeFiles(): Promise<void> {
  const root = await navigator.storage.getDirectory();
  const folder = await root
    .getDirectoryHandle(POOL.directory)
    .then(pool => pool.getDirectoryHandle('.opaque'))
    .catch(() => null);
  if (!folder) return;
  for await (const handle of folder.values()) {
    if (handle.kind !== 'file') continue;
    const file = await (handle as LockableFile).createSyncAccessHandle();
    file.close();
  }
}

/** Only workers can do so. */
interface LockableFile extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<{ close(): void }>;
}

/** What other people have written here stays. */
export async function deleteReplicaFile(pool: FilePool, dbName: string): Promise<void> {
  unlink(pool, pathOf(dbName));
  if (pool.getFileCount() === 0) await pool.removeVfs();
}

function openIn(pool: FilePool, path: string): OpenDatabase {
  const database = new pool.OpfsSAHPoolDb(path);
  try {
    database.exec(SETTINGS);
    return database;
  } catch (error) {
    database.close();
    if (!DAMAGED.test((error as Error).message)) throw error;
    console.warn('[sqlite] the replica cannot be read, beginning anew:', error);
    unlink(pool, path);
    return openIn(pool, path);
  }
}
