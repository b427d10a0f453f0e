import { stat } from 'node:fs/promises';
import { isForTooMuch } from '../connection/server-refusal';
import type { Engine } from '../engine';
import type { MailChange } from '../mail/mail-change';
import type { FileJSON } from '../model-json';
import { cachedFilePath, isCached } from './cached-files';
import { FilesOnServer } from './fetch-file';

/** So many, then new mail gets its turn. */
const FILES_AT_ONCE = 100;
/** By then all texts of a large mailbox are here, unless the line is slow: a file more or less won't matter there. */
const LONGEST_HOLD = 20_000;

interface OwedFile {
  readonly fileId: string;
  readonly messageId: string;
}

/** Notes the files of a message whose text is being stored. */
export function oweDownloads(
  change: MailChange,
  messageId: string,
  files: readonly FileJSON[],
): void {
  for (const { id } of files) {
    change.database.run(
      'INSERT OR REPLACE INTO EngineDownload (fileId, accountId, messageId) VALUES (?, ?, ?)',
      id,
      change.account.id,
      messageId,
    );
  }
}

/** Fetches the files that are owed, also those of a former run. */
export class Downloads {
  /** Messages whose files somebody waits for, what was opened last at the end. They go before all others. */
  private readonly wanted = new Set<string>();
  /** Files that somebody has clicked on, the last at the end. They go before the others of their message. */
  private readonly clicked = new Set<string>();
  /** Messages and files that are coming. All but the last of them wait for what was wanted meanwhile. */
  private readonly inHand = new Set<string>();
  /** Files that are left alone until all others have been tried, or somebody asks again. */
  private readonly failed = new Set<string>();
  /** While others are held: the messages whose files come all the same. */
  private early: readonly string[] | undefined;
  private holdTimer: ReturnType<typeof setTimeout> | undefined;
  private isRunning = false;
  /** The server wants to be left alone. The next start tries again. */
  private isTurnedAway = false;
  private ended = false;

  constructor(private readonly engine: Engine) {}

  /** Many texts are being read for the search: files that come with them, and that nobody has asked for, can wait. */
  hold(): void {
    const { account, store } = this.engine;
    const owed = store.database.all<{ messageId: string }>(
      'SELECT DISTINCT messageId FROM EngineDownload WHERE accountId = ?',
      account.id,
    );
    this.early = owed.map(({ messageId }) => messageId);
    this.holdTimer = setTimeout(() => this.release(), LONGEST_HOLD);
  }

  release(): void {
    clearTimeout(this.holdTimer);
    this.early = undefined;
    this.start();
  }

  /** Call it whenever files may have been added. */
  start(): void {
    if (this.isRunning || this.ended) return;
    this.isRunning = true;
    void this.fetchAll().finally(() => {
      this.isRunning = false;
    });
  }

  /** Somebody looks at these messages: what is missing of their files comes next. */
  async want(messageIds: readonly string[], clickedId?: string): Promise<void> {
    const { configDir, store } = this.engine;
    if (clickedId) {
      this.clicked.delete(clickedId);
      this.clicked.add(clickedId);
    }
    for (const id of messageIds) {
      const missing: FileJSON[] = [];
      for (const file of store.message(id)?.files ?? []) {
        if (!(await isCached(configDir, file))) missing.push(file);
      }
      for (const file of missing) this.failed.delete(file.id);
      if (missing.length === 0) continue;
      store.change('soon', change => oweDownloads(change, id, missing));
      this.wanted.delete(id);
      this.wanted.add(id);
    }
    this.start();
  }

  end(): void {
    this.ended = true;
    clearTimeout(this.holdTimer);
  }

  private get goesOn(): boolean {
    return !this.ended && !this.isTurnedAway;
  }

  private async fetchAll(): Promise<void> {
    this.failed.clear();
    this.isTurnedAway = false;
    do await this.fetchWanted();
    while (this.goesOn && (await this.fetchNewest()));
  }

  /** Also in the midst of another file: a film takes minutes, and somebody waits for a map. */
  private readonly fetchWanted = async (): Promise<void> => {
    for (let owed = this.nextWanted(); owed && this.goesOn; owed = this.nextWanted()) {
      await this.fetchFilesOf(owed);
    }
  };

  private nextWanted(): readonly OwedFile[] | undefined {
    for (const messageId of [...this.wanted].reverse()) {
      const owed = this.engine.store.database
        .all<OwedFile>(
          'SELECT fileId, messageId FROM EngineDownload WHERE messageId = ?',
          messageId,
        )
        .filter(({ fileId }) => !this.failed.has(fileId));
      const clickedId = [...this.clicked].findLast(id => owed.some(({ fileId }) => fileId === id));
      if (clickedId && !this.inHand.has(clickedId)) return [{ fileId: clickedId, messageId }];
      // What was opened before it waits as well.
      if (this.inHand.has(messageId)) return undefined;
      if (owed.length > 0) return owed.slice(0, FILES_AT_ONCE);
      this.wanted.delete(messageId);
    }
    return undefined;
  }

  /** Files of the newest message that lacks some. False when there is none. */
  private async fetchNewest(): Promise<boolean> {
    const { early } = this;
    const owed = this.engine.store.database
      .all<OwedFile>(
        `SELECT fileId, messageId FROM EngineDownload
          LEFT JOIN Message ON Message.id = messageId
          WHERE EngineDownload.accountId = ?
            ${early ? 'AND messageId IN (SELECT value FROM json_each(?))' : ''}
          ORDER BY date DESC, messageId LIMIT ?`,
        this.engine.account.id,
        ...(early ? [JSON.stringify(early)] : []),
        this.failed.size + FILES_AT_ONCE,
      )
      .filter(({ fileId }) => !this.failed.has(fileId));
    const [first] = owed;
    if (first) await this.fetchFilesOf(owed.filter(file => file.messageId === first.messageId));
    return first !== undefined;
  }

  /** A message with thousands of files is neither read nor announced anew for each of them. */
  private async fetchFilesOf(owed: readonly OwedFile[]): Promise<void> {
    const { configDir, log, store } = this.engine;
    const [{ messageId }] = owed;
    const files = new Map(store.message(messageId)?.files.map(file => [file.id, file]));
    const sizeOf = ({ fileId }: OwedFile) => files.get(fileId)?.size ?? 0;
    const source = new FilesOnServer(this.engine, messageId, 'background', this.fetchWanted);
    const isInHand = this.inHand.has(messageId);
    this.inHand.add(messageId);
    /** By file; none when there is no such file any more. */
    const sizes = new Map<string, number | undefined>();
    // On a slow line a bill would wait minutes for the film before it.
    for (const { fileId } of owed.toSorted((a, b) => sizeOf(a) - sizeOf(b))) {
      // Somebody has gone back to the message that had to wait for this one.
      const latest = [...this.wanted].at(-1);
      if (latest !== undefined && latest !== messageId && this.inHand.has(latest)) break;
      const file = files.get(fileId);
      this.inHand.add(fileId);
      try {
        const isHere = file && ((await isCached(configDir, file)) || (await source.fetch(file)));
        sizes.set(fileId, isHere ? (await stat(cachedFilePath(configDir, file))).size : undefined);
      } catch (error) {
        // Still owed: the next start tries again.
        this.failed.add(fileId);
        if (!this.ended) log.write('A file could not be fetched', error);
        this.isTurnedAway ||= isForTooMuch(error);
      }
      this.inHand.delete(fileId);
      this.clicked.delete(fileId);
      // What has come is found again by the next run.
      if (this.ended) return;
      if (this.isTurnedAway) break;
    }
    if (!isInHand) this.inHand.delete(messageId);
    store.change('soon', change => settle(change, messageId, sizes));
  }
}

/** Until now the sizes were estimated from what is sent. */
function settle(
  change: MailChange,
  messageId: string,
  sizes: ReadonlyMap<string, number | undefined>,
): void {
  for (const fileId of sizes.keys()) {
    change.database.run('DELETE FROM EngineDownload WHERE fileId = ?', fileId);
  }
  const message = change.message(messageId);
  if (!message?.files.some(({ id, size }) => (sizes.get(id) ?? size) !== size)) return;
  const files = message.files.map(file => ({ ...file, size: sizes.get(file.id) ?? file.size }));
  change.saveMessage({ ...message, files });
}
