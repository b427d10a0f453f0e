import type { Engine } from '../engine';
import { readableFolders } from '../sync/read-mailbox';

/** Somebody may be waiting. */
const COUNTED_AT_ONCE = 10_000;

/** Shows for each folder how much of its text is known. */
export class TextProgress {
  /** By folder: how many messages lie there, and of how many the text is still to be read. */
  private readonly wanted = new Map<string, number>();
  private readonly left = new Map<string, number>();

  constructor(private readonly engine: Engine) {}

  async start(): Promise<void> {
    const { account, folders, places, store } = this.engine;
    this.left.clear();
    let end = Number.MAX_SAFE_INTEGER;
    while (end > Number.MIN_SAFE_INTEGER) {
      const next = store.database.get<{ date: number }>(
        `SELECT date FROM EngineUnsearched WHERE accountId = ? AND date < ?
          ORDER BY date DESC LIMIT 1 OFFSET ${COUNTED_AT_ONCE}`,
        account.id,
        end,
      );
      const start = next?.date ?? Number.MIN_SAFE_INTEGER;
      const counted = store.database.all<{ folderId: string; count: number }>(
        `SELECT folderId, COUNT(*) AS count
          FROM EngineUnsearched CROSS JOIN EnginePlace USING (messageId)
          WHERE accountId = ? AND date >= ? AND date < ? GROUP BY folderId`,
        account.id,
        start,
        end,
      );
      for (const { folderId, count } of counted) this.add(folderId, count);
      end = start;
      await new Promise(resolve => setImmediate(resolve));
    }
    for (const { id } of readableFolders(folders)) {
      this.wanted.set(id, places.count(id));
      this.show(id);
    }
  }

  /** Texts of messages in that folder are known now. */
  noteRead(folderId: string, count: number): void {
    this.add(folderId, -count);
    this.show(folderId);
  }

  private add(folderId: string, count: number): void {
    this.left.set(folderId, (this.left.get(folderId) ?? 0) + count);
  }

  private show(folderId: string): void {
    const bodiesWanted = this.wanted.get(folderId) ?? 0;
    const left = Math.max(this.left.get(folderId) ?? 0, 0);
    const bodiesPresent = Math.max(bodiesWanted - left, 0);
    this.engine.folders.showProgress(folderId, { bodiesWanted, bodiesPresent });
  }
}
