import { deleteFilesOf } from '../src/flux/stores/attachments/waiting-file-cache';
import { NOT_AT_SERVICE, SAVED_HERE } from '../src/services/replica/replica-notes';
import { DAMAGED, unlink, type FilePool, type OpenDatabase } from './file-pool';

/** Virtual ones first, since they take tables of their own along. */
const OTHER_TABLES = `SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'
  AND name NOT IN ('_quenby_meta', 'Message', 'MessageBody')
  ORDER BY sql LIKE 'CREATE VIRTUAL%' DESC`;

const IS_KEPT_NOTE = NOT_AT_SERVICE.map(beginning => `key GLOB '${beginning}*'`).join(' OR ');

/** A copy takes no longer than what is kept, however much mail lies beside it. */
const REDUCED_DRAFTS = `
  CREATE TABLE Kept AS SELECT * FROM Message
    WHERE draft AND '${SAVED_HERE}' || accountId || '.' || headerMessageId IN (SELECT key FROM _quenby_meta);
  DROP TABLE Message;
  ALTER TABLE Kept RENAME TO Message;
  CREATE TABLE Kept AS SELECT * FROM MessageBody WHERE id IN (SELECT id FROM Message);
  DROP TABLE MessageBody;
  ALTER TABLE Kept RENAME TO MessageBody;`;

/**
 * Deletes the mail of those who have been signed in here before. What they have written stays until they come
 * back, as far as the hosted service may not have it: their session can have ended in the midst of it.
 */
export async function deleteMailOfOthers(pool: FilePool, ownPath: string): Promise<void> {
  const others = pool.getFileNames().filter(name => /^\/[^/]+\.sqlite$/.test(name));
  for (const path of others.filter(name => name !== ownPath)) {
    try {
      if (keepsWriting(pool, path)) continue;
    } catch (error) {
      console.warn('[sqlite] the mail of somebody else cannot be parted from their drafts:', error);
      // Whatever stood in the way, such as a full disk, may be gone the next time.
      if (!DAMAGED.test((error as Error).message)) continue;
    }
    unlink(pool, path);
    await deleteFilesOf(path.slice(1, -'.sqlite'.length)).catch(() => {});
  }
}

/** False when nothing in it needs to be kept. */
function keepsWriting(pool: FilePool, path: string): boolean {
  const database = new pool.OpfsSAHPoolDb(path);
  try {
    database.exec('PRAGMA locking_mode = exclusive; PRAGMA temp_store = memory;');
    const hasNotes = database.selectValue(
      "SELECT 1 FROM sqlite_master WHERE name = '_quenby_meta'",
    );
    if (!hasNotes) return false;
    if (!database.selectValue(`SELECT 1 FROM _quenby_meta WHERE ${IS_KEPT_NOTE}`)) return false;
    reduceToWriting(database);
    return true;
  } finally {
    database.close();
  }
}

function reduceToWriting(database: OpenDatabase) {
  const others = database.selectValues(OTHER_TABLES) as string[];
  if (others.length > 0) {
    const removals = others.map(name => `DROP TABLE IF EXISTS \`${name}\`;`).join('\n');
    database.transaction(() => {
      // Without the note on its tables, the replica is built anew around these drafts.
      database.exec(`DELETE FROM _quenby_meta WHERE NOT (${IS_KEPT_NOTE}); ${removals}`);
      database.exec(REDUCED_DRAFTS);
    });
  }
  // What was deleted can be read in the file until then.
  if (database.selectValue('PRAGMA freelist_count')) database.exec('VACUUM');
}
