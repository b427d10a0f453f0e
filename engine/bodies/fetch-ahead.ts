import type { ServerConnection } from '../connection/server-connection';
import type { Engine } from '../engine';
import { groupByFolder } from '../mail/places';
import type { MessageJSON } from '../model-json';
import type { Downloads } from './downloads';
import { fetchBodies } from './fetch-bodies';

const AHEAD_FOR = 90 * 86_400;
const LARGEST_FILE = 10_000_000;
const MESSAGES_PER_PIECE = 30;

/**
 * Fetches texts before anybody opens them: of new messages at once, because the person's mail rules
 * wait for them, and of the mail of the last months little by little.
 */
export class FetchAhead {
  /** Left alone until the next start, or until somebody opens them. */
  private readonly passedOver = new Set<string>();
  private isRunning = false;
  private ended = false;

  constructor(
    private readonly engine: Engine,
    private readonly downloads: Downloads,
  ) {}

  /** Texts of messages that were announced as new. */
  async fetchNew(): Promise<void> {
    const { store, account, server } = this.engine;
    const waiting = store.database.all<{ id: string }>(
      'SELECT id FROM EngineMessage WHERE accountId = ? AND marks & 6 = 2',
      account.id,
    );
    const ids = waiting.map(({ id }) => id).filter(id => !this.passedOver.has(id));
    if (ids.length > 0) await this.fetch(ids, server);
  }

  /** The rest, the newest first, until nothing is left. Call it whenever messages were added. */
  start(): void {
    if (this.isRunning || this.ended) return;
    this.isRunning = true;
    void this.fetchRest().finally(() => {
      this.isRunning = false;
    });
  }

  end(): void {
    this.ended = true;
  }

  private async fetchRest(): Promise<void> {
    for (let ids = this.next(); ids.length > 0 && !this.ended; ids = this.next()) {
      await this.fetch(ids, this.engine.crawler);
    }
  }

  private next(): string[] {
    const { store, account } = this.engine;
    const rows = store.database.all<{ data: string }>(
      `SELECT data FROM Message LEFT JOIN MessageBody ON MessageBody.id = Message.id
        WHERE accountId = ? AND date > ? AND MessageBody.id IS NULL ORDER BY date DESC LIMIT ?`,
      account.id,
      Math.floor(Date.now() / 1000) - AHEAD_FOR,
      this.passedOver.size + MESSAGES_PER_PIECE,
    );
    const messages = rows.map(({ data }) => JSON.parse(data) as MessageJSON);
    const next = messages.filter(({ id }) => !this.passedOver.has(id));
    for (const message of next) if (!isWorthwhile(message)) this.passedOver.add(message.id);
    const ids = next.map(({ id }) => id).filter(id => !this.passedOver.has(id));
    // All of these were passed over: behind them there may be others.
    return ids.length === 0 && next.length > 0 ? this.next() : ids;
  }

  private async fetch(ids: readonly string[], connection: ServerConnection): Promise<void> {
    const { engine } = this;
    const places = ids.flatMap(id => engine.places.of(id).slice(0, 1));
    for (const placesThere of groupByFolder(places).values()) {
      try {
        await fetchBodies({ engine, connection, urgency: 'news', isAsked: false }, placesThere);
      } catch (error) {
        if (!this.ended) engine.log.write('Texts could not be fetched ahead', error);
      }
    }
    this.downloads.start();
    // Whatever has no text now is gone or cannot be read.
    for (const id of ids) if (engine.store.body(id) === undefined) this.passedOver.add(id);
  }
}

/** A stored text promises its files, so mail with very large ones waits until it is opened. */
function isWorthwhile({ folder, files }: MessageJSON): boolean {
  const isUnwanted = folder.role === 'spam' || folder.role === 'trash';
  return !isUnwanted && files.every(({ size }) => size <= LARGEST_FILE);
}
