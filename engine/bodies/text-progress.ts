import type { Engine } from '../engine';
import { readableFolders } from '../sync/read-mailbox';
import { unsearchedMessages } from './unsearched-messages';

const COUNTED_AT_ONCE = 1000;

/** Shows for each folder how much of its text is known. */
export class TextProgress {
  /** By folder: how many messages lie there, and of how many the text is still to be read. */
  private readonly wanted = new Map<string, number>();
  private readonly left = new Map<string, number>();

  constructor(private readonly engine: Engine) {}

  async start(): Promise<void> {
    const { folders, places, store } = this.engine;
    this.left.clear();
    for (const messages of unsearchedMessages(this.engine, COUNTED_AT_ONCE)) {
      const counted = store.database.all<{ folderId: string; count: number }>(
        `SELECT folderId, COUNT(*) AS count FROM EnginePlace
          WHERE messageId IN (SELECT value FROM json_each(?)) GROUP BY folderId`,
        JSON.stringify(messages.map(({ messageId }) => messageId)),
      );
      for (const { folderId, count } of counted) this.add(folderId, count);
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
