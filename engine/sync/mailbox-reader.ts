import type { Engine } from '../engine';
import { refreshFolders } from '../folders/refresh-folders';
import type { FolderJSON } from '../model-json';
import { readNews, readOlder } from './read-folder';
import { nextPortion } from './reading-order';

const BETWEEN_LOOKS_AT_ALL_FOLDERS = 2 * 60_000;

/** Keeps the database in step with the server: all mail once, then what arrives. */
export class MailboxReader {
  private ended = false;
  private isLooking = false;
  private looksAgain = false;
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly engine: Engine) {}

  /** Resolves when the folders and the newest mail of the inbox are there. */
  async start(): Promise<void> {
    const { engine } = this;
    await engine.server.use('news', session => refreshFolders(session, engine));
    const inbox = this.inbox();
    if (this.readSoFar(inbox).messages === 0) {
      await readOlder({ engine, connection: engine.server, urgency: 'news', folder: inbox }, 100);
    }
    this.timer = setInterval(() => this.lookAround(), BETWEEN_LOOKS_AT_ALL_FOLDERS);
    this.lookAround();
    void this.readEverything();
  }

  end(): void {
    this.ended = true;
    clearInterval(this.timer);
  }

  /** The server has told of a change in the inbox, or the client wants to know now. */
  lookAtInbox(): void {
    if (this.isLooking) {
      this.looksAgain = true;
      return;
    }
    this.isLooking = true;
    void this.attempt(`look at the inbox`, async () => {
      do {
        this.looksAgain = false;
        await this.lookAt(this.inbox());
      } while (this.looksAgain && !this.ended);
    }).finally(() => {
      this.isLooking = false;
    });
  }

  /** Looks at the inbox first, then at every folder. */
  lookAround(): void {
    this.lookAtInbox();
    void this.attempt('look at all folders', async () => {
      const { engine } = this;
      const listed = await engine.server.use('news', session => refreshFolders(session, engine));
      for (const { path, status } of listed) {
        const folder = engine.folders.get(engine.ids.folder(path));
        if (!folder || this.ended) continue;
        const state = engine.folders.state(folder.id);
        if (state && status?.uidNext === state.uidNext) continue;
        if (state) await this.lookAt(folder);
      }
    });
  }

  private async lookAt(folder: FolderJSON): Promise<void> {
    const { engine } = this;
    if (!engine.folders.state(folder.id)) return;
    await readNews({ engine, connection: engine.server, urgency: 'news', folder });
  }

  private async readEverything(): Promise<void> {
    const { engine } = this;
    const unreadable = new Set<string>();
    while (!this.ended) {
      const folders = engine.folders
        .all()
        .filter(({ id, role }) => role !== 'starred' && !unreadable.has(id));
      const portion = nextPortion(
        folders.map(folder => ({ ...folder, ...this.readSoFar(folder) })),
      );
      if (!portion) return;
      const { folder, count } = portion;
      const isRead = await this.attempt(`read ${folder.path}`, () =>
        readOlder({ engine, connection: engine.crawler, urgency: 'background', folder }, count),
      );
      if (!isRead) unreadable.add(folder.id);
    }
  }

  private readSoFar({ id }: FolderJSON): {
    readonly messages: number;
    readonly isComplete: boolean;
  } {
    const { folders, store } = this.engine;
    const { count } = store.database.get<{ count: number }>(
      'SELECT COUNT(*) AS count FROM EnginePlace WHERE folderId = ?',
      id,
    )!;
    return { messages: count, isComplete: folders.state(id)?.lowestUid === 1 };
  }

  private inbox(): FolderJSON {
    const inbox = this.engine.folders.withRole('inbox');
    if (!inbox) throw new Error('MailboxReader - the account has no inbox');
    return inbox;
  }

  /** One folder that cannot be read must not keep the others from being read. */
  private async attempt(what: string, work: () => Promise<unknown>): Promise<boolean> {
    try {
      await work();
      return true;
    } catch (error) {
      if (!this.ended) this.engine.log.write(`Could not ${what}`, error);
      return false;
    }
  }
}
