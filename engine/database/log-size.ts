import { statSync } from 'node:fs';

/** In bytes. Whoever wants to write waits while it is emptied, so that is worth it only now and then. */
export const LONG_LOG = 32_000_000;

/** How much room SQLite's log takes beside the database file, in bytes. */
export function logSize(databasePath: string): number {
  return statSync(`${databasePath}-wal`, { throwIfNoEntry: false })?.size ?? 0;
}
