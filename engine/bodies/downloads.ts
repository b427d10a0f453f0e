import { stat } from 'node:fs/promises';
import type { Engine } from '../engine';
import type { MailChange } from '../mail/mail-change';
import type { FilePart } from '../message';
import type { FileJSON } from '../model-json';
import { cachedFilePath, isCached } from './cached-files';
import { fetchFile } from './fetch-file';

interface OwedFile {
  readonly fileId: string;
  readonly messageId: string;
}

/** Notes the files of a message whose text is being stored. */
export function oweDownloads(
  change: MailChange,
  messageId: string,
  files: readonly FilePart[],
): void {
  for (const { json } of files) {
    change.database.run(
      'INSERT OR REPLACE INTO EngineDownload (fileId, accountId, messageId) VALUES (?, ?, ?)',
      json.id,
      change.account.id,
      messageId,
    );
  }
}

/** Fetches the files that are owed, also those of a former run. */
export class Downloads {
  private isRunning = false;
  private ended = false;

  constructor(private readonly engine: Engine) {}

  /** Call it whenever files may have been added. */
  start(): void {
    if (this.isRunning || this.ended) return;
    this.isRunning = true;
    void this.fetchAll().finally(() => {
      this.isRunning = false;
    });
  }

  end(): void {
    this.ended = true;
  }

  private async fetchAll(): Promise<void> {
    const failed = new Set<string>();
    for (let owed = this.next(failed); owed && !this.ended; owed = this.next(failed)) {
      try {
        await this.fetch(owed);
        this.settle(owed);
      } catch (error) {
        // Still owed: the next start tries again.
        failed.add(owed.fileId);
        if (!this.ended) this.engine.log.write('A file could not be fetched', error);
      }
    }
  }

  private next(failed: ReadonlySet<string>): OwedFile | undefined {
    return this.engine.store.database
      .all<OwedFile>(
        `SELECT fileId, messageId FROM EngineDownload
          LEFT JOIN Message ON Message.id = messageId
          WHERE EngineDownload.accountId = ? ORDER BY date DESC LIMIT ?`,
        this.engine.account.id,
        failed.size + 1,
      )
      .find(({ fileId }) => !failed.has(fileId));
  }

  private async fetch({ fileId, messageId }: OwedFile): Promise<void> {
    const { configDir, store } = this.engine;
    const file = store.message(messageId)?.files.find(({ id }) => id === fileId);
    // A message that is gone has no files to show.
    if (!file || (await isCached(configDir, file))) return;
    if (await fetchFile(this.engine, file, 'background')) await this.noteSize(file);
  }

  /** Until now it was estimated from what is sent. */
  private async noteSize(file: FileJSON): Promise<void> {
    const { configDir, store } = this.engine;
    const { size } = await stat(cachedFilePath(configDir, file));
    if (size === file.size) return;
    store.change('soon', change => {
      const message = change.message(file.messageId);
      const files = message?.files.map(other =>
        other.id === file.id ? { ...other, size } : other,
      );
      if (message && files) change.saveMessage({ ...message, files });
    });
  }

  private settle({ fileId }: OwedFile): void {
    this.engine.store.database.run('DELETE FROM EngineDownload WHERE fileId = ?', fileId);
  }
}
