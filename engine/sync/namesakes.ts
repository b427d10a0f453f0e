import type { StateFile } from '../state-file';

/**
 * Different messages can carry the same Message-ID. The one that is read first has its id from that
 * alone, and a database that is made anew reads in another order: noted here, the messages keep their
 * ids, and with them what packages know of them.
 */
export const namesakeTables = [
  `CREATE TABLE IF NOT EXISTS Namesake (
    id TEXT PRIMARY KEY,
    digest TEXT NOT NULL
  ) WITHOUT ROWID`,
];

/**
 * Whether the message with that digest gets the id that its Message-ID alone makes. `holder`: the
 * digest of the message that has it now, if any; empty for what was written here.
 */
export function isNamedFirst(
  state: StateFile,
  id: string,
  digest: string,
  holder: string | undefined,
): boolean {
  if (holder && holder !== digest) {
    state.run('INSERT OR IGNORE INTO Namesake (id, digest) VALUES (?, ?)', id, holder);
  }
  if (holder !== undefined) return false;
  const first = state.get<{ digest: string }>('SELECT digest FROM Namesake WHERE id = ?', id);
  return first === undefined || first.digest === digest;
}
