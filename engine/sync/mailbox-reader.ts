import type { ListedFolder } from '../connection/imap-session';
import type { Engine } from '../engine';
import { refreshFolders } from '../folders/refresh-folders';
import type { FolderJSON } from '../model-json';
import { readNews, readOlder } from './read-folder';
import { nextPortion } from './reading-order';

const BETWEEN_LOOKS_AT_ALL_FOLDERS = 2 * 60_000;

/** What happens with messages once they are listed. */
export interface ReaderEvents {
  /** New mail has come in, or may have. */
  readonly onNews: () => Promise<void>;
  /** Older mail has been read. */
  readonly onOlder: () => void;
}

/** Keeps the database in step with the server: all mail once, then what arrives. */
export class MailboxReader {
  private ended = false;
  private isReading = false;
  private isLooking = false;
  private looksAgain = false;
  private timer: NodeJS.Timeout | undefined;

  constructor(
    private readonly engine: Engine,
    private readonly events: ReaderEvents,
  ) {}

  start(): void {
    this.timer = setInterval(() => this.lookAround(), BETWEEN_LOOKS_AT_ALL_FOLDERS);
    void this.attempt('read the inbox', async () => {
      await this.readFolders();
      const inbox = this.inbox();
      if (!inbox || this.readSoFar(inbox).messages > 0) return;
      const { engine } = this;
      await readOlder({ engine, connection: engine.server, urgency: 'news', folder: inbox }, 100);
    }).then(() => this.lookAround());
  }

  end(): void {
    this.ended = true;
    clearInterval(this.timer);
  }

  /** The server has told of a change in the inbox. Several of them at once need one look. */
  lookAtInbox(): void {
    this.looksAgain = true;
    if (this.isLooking) return;
    this.isLooking = true;
    void this.attempt('look at the inbox', async () => {
      while (this.looksAgain && !this.ended) {
        this.looksAgain = false;
        const inbox = this.inbox();
        if (inbox) await this.lookAt(inbox);
      }
    }).finally(() => {
      this.isLooking = false;
    });
  }

  /** Looks at the inbox first, then at every folder where something has arrived. */
  lookAround(): void {
    this.lookAtInbox();
    void this.attempt('look at all folders', async () => {
      const { folders, ids } = this.engine;
      for (const { path, status } of await this.readFolders()) {
        const folder = folders.get(ids.folder(path));
        const state = folder && folders.state(folder.id);
        if (this.ended) return;
        if (state && status?.uidNext !== state.uidNext) await this.lookAt(folder);
      }
    }).then(() => this.readRest());
  }

  private readFolders(): Promise<readonly ListedFolder[]> {
    const { engine } = this;
    return engine.server.use('news', session => refreshFolders(session, engine));
  }

  private async lookAt(folder: FolderJSON): Promise<void> {
    const { engine } = this;
    if (!engine.folders.state(folder.id)) return;
    await readNews({ engine, connection: engine.server, urgency: 'news', folder });
    await this.events.onNews();
  }

  /** Everything that is not known yet, in the order in which people look for it. */
  private async readRest(): Promise<void> {
    if (this.isReading) return;
    this.isReading = true;
    const { engine } = this;
    const unreadable = new Set<string>();
    while (!this.ended) {
      const folders = engine.folders
        .all()
        .filter(({ id, role }) => role !== 'starred' && !unreadable.has(id));
      const portion = nextPortion(
        folders.map(folder => ({ ...folder, ...this.readSoFar(folder) })),
      );
      if (!portion) break;
      const { folder, count } = portion;
      const isRead = await this.attempt(`read ${folder.path}`, () =>
        readOlder({ engine, connection: engine.crawler, urgency: 'background', folder }, count),
      );
      if (!isRead) unreadable.add(folder.id);
      this.events.onOlder();
    }
    this.isReading = false;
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

  private inbox(): FolderJSON | undefined {
    return this.engine.folders.withRole('inbox');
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
