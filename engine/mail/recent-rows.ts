import type { MessageJSON, ThreadJSON } from '../model-json';

/** Twice as many are known at most. */
const ROWS_PER_GENERATION = 1500;

type Row = MessageJSON | ThreadJSON;

/**
 * Threads and messages as they were read or written last. While a mailbox is read, each message looks
 * several times at its whole conversation. Nobody but this process writes the account's rows.
 */
export class RecentRows {
  private newer = new Map<string, Row | null>();
  private older = new Map<string, Row | null>();

  /** Null: there is no such row. */
  get(id: string): Row | null | undefined {
    const row = this.newer.get(id);
    return row === undefined ? this.older.get(id) : row;
  }

  set(id: string, row: Row | null): void {
    this.newer.set(id, row);
    if (this.newer.size < ROWS_PER_GENERATION) return;
    // To forget them one by one would take longer than to read some of them again.
    this.older = this.newer;
    this.newer = new Map();
  }

  delete(id: string): void {
    this.newer.delete(id);
    this.older.delete(id);
  }

  /** After a change that was rolled back. */
  clear(): void {
    this.newer.clear();
    this.older.clear();
  }
}
