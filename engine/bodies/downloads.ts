import type { Engine } from '../engine';
import type { MailChange } from '../mail/mail-change';
import type { FilePart } from '../message';
import type { FileJSON } from '../model-json';
import { isCached, saveCachedFile } from './cached-files';

interface OwedFile {
  readonly fileId: string;
  readonly messageId: string;
  readonly part: string;
}

/** Notes the files of a message whose text is being stored. */
export function oweDownloads(
  change: MailChange,
  messageId: string,
  files: readonly FilePart[],
): void {
  for (const { part, json } of files) {
    change.database.run(
      `INSERT OR REPLACE INTO EngineDownload (fileId, accountId, messageId, part)
        VALUES (?, ?, ?, ?)`,
      json.id,
      change.account.id,
      messageId,
      part,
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
        `SELECT fileId, messageId, part FROM EngineDownload
          LEFT JOIN Message ON Message.id = messageId
          WHERE EngineDownload.accountId = ? ORDER BY date DESC LIMIT ?`,
        this.engine.account.id,
        failed.size + 1,
      )
      .find(({ fileId }) => !failed.has(fileId));
  }

  private async fetch({ fileId, messageId, part }: OwedFile): Promise<void> {
    const { configDir, downloader, folders, places, store } = this.engine;
    const file: FileJSON | undefined = store.message(messageId)?.files.find(f => f.id === fileId);
    const [place] = places.of(messageId);
    const folder = place && folders.get(place.folderId);
    // A message that is gone has no files to show.
    if (!file || !folder || (await isCached(configDir, file))) return;
    await downloader.use('background', session =>
      session.inFolder(folder.path, async open => {
        const content = await open.download(place.uid, part);
        if (content) await saveCachedFile(configDir, file, content);
      }),
    );
  }

  private settle({ fileId }: OwedFile): void {
    this.engine.store.database.run('DELETE FROM EngineDownload WHERE fileId = ?', fileId);
  }
}
