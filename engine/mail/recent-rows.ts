import type { MessageJSON, ThreadJSON } from '../model-json';

const MOST = 2000;

type Row = MessageJSON | ThreadJSON;

/**
 * Threads and messages as they were read or written last. While a mailbox is read, each message looks
 * several times at its whole conversation. Nobody but this process writes the account's rows.
 */
export class RecentRows {
  private readonly rows = new Map<string, Row | null>();

  /** Null: there is no such row. */
  get(id: string): Row | null | undefined {
    return this.rows.get(id);
  }

  set(id: string, row: Row | null): void {
    this.rows.delete(id);
    this.rows.set(id, row);
    if (this.rows.size > MOST) this.rows.delete(this.rows.keys().next().value!);
  }

  delete(id: string): void {
    this.rows.delete(id);
  }

  /** After a change that was rolled back. */
  clear(): void {
    this.rows.clear();
  }
}
