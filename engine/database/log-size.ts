import { statfsSync, statSync } from 'node:fs';

/** In bytes. Whoever wants to write waits while it is emptied, so that is worth it only now and then. */
export const LONG_LOG = 32_000_000;
/** With less room on the disk, in bytes, the log has to be shorter in proportion. */
const PLENTY = 128_000_000;
const SHORTEST_LIMIT = 2_000_000;

/** How much room SQLite's log takes beside the database file, in bytes. */
export function logSize(databasePath: string): number {
  return statSync(`${databasePath}-wal`, { throwIfNoEntry: false })?.size ?? 0;
}

/**
 * What the log holds needs as much room again in the database file. On a full disk nobody can copy it there, and the
 * log would keep the room that all wait for.
 *
 * @param limit in bytes, on a disk with plenty of room
 */
export function isLogLongerThan(limit: number, databasePath: string): boolean {
  const size = logSize(databasePath);
  if (size <= SHORTEST_LIMIT) return false;
  const { bavail, bsize } = statfsSync(databasePath);
  return size > Math.max(SHORTEST_LIMIT, limit * Math.min(1, (bavail * bsize) / PLENTY));
}
