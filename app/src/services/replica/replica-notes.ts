import type { Statement } from '../../flux/models/database-rows';
import type { BrowserDatabase } from '../browser-database';
import type { ReplicaRow } from '../replica-worker';
import { writeInTurn } from './write-queue';

/**
 * What the replica knows about itself, such as how far an account's mail has come. It lies in the replica,
 * so that both are lost or kept together. Nothing here fails: without a note, things are done once more.
 */
export async function readNote(webDb: BrowserDatabase, key: string): Promise<string | null> {
  const sql = 'SELECT value FROM _quenby_meta WHERE key = ?';
  const rows = await webDb.all(sql, [key]).catch(() => []);
  return (rows[0]?.['value'] as string | undefined) ?? null;
}

export function noteStatement(key: string, value: string): Statement {
  return {
    sql: 'INSERT OR REPLACE INTO _quenby_meta (key, value) VALUES (?, ?)',
    values: [key, value],
  };
}

export function writeNote(webDb: BrowserDatabase, key: string, value: string): Promise<void> {
  return change(webDb, noteStatement(key, value));
}

export function removeNote(webDb: BrowserDatabase, key: string): Promise<void> {
  return change(webDb, removalOf(key));
}

export function removalOf(key: string): Statement {
  return { sql: 'DELETE FROM _quenby_meta WHERE key = ?', values: [key] };
}

/** How the notes on drafts begin that the service may not have as they are now. */
export const SAVED_HERE = 'draft.';
/** How those on drafts begin that are to go from the service. */
export const DISCARDED = 'discarded.';
/** How those on events, contacts and the like begin that are to be saved there. */
export const WRITTEN = 'written.';
/** What is left to do when the same person signs in here again. */
export const NOT_AT_SERVICE = [SAVED_HERE, DISCARDED, WRITTEN] as const;

/** In the order in which they were made. */
export async function notesBeginning(
  webDb: BrowserDatabase,
  beginning: string,
): Promise<readonly { readonly key: string; readonly value: string }[]> {
  const sql = `SELECT key, value FROM _quenby_meta WHERE SUBSTR(key, 1, ?) = ? ORDER BY rowid`;
  const rows = await webDb.all(sql, [beginning.length, beginning]).catch(() => []);
  return rows as { key: string; value: string }[];
}

/** The drafts that only this browser has as they are now, each with the note that says so. */
export function draftsOnlyHere(webDb: BrowserDatabase): Promise<readonly ReplicaRow[]> {
  const sql = `SELECT key, _quenby_meta.value AS save, Message.id, data FROM _quenby_meta
    JOIN Message ON key = '${SAVED_HERE}' || accountId || '.' || headerMessageId WHERE draft`;
  return webDb.all(sql).catch(() => []);
}

async function change(webDb: BrowserDatabase, { sql, values }: Statement): Promise<void> {
  await writeInTurn(webDb, () => webDb.run(sql, values)).catch(() => {});
}
