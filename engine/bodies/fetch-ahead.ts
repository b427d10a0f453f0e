import { WORTH_A_THREAD } from '../connection/bulk-reader';
import { ConnectionLost } from '../connection/server-connection';
import { ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
import { groupByFolder, keyOf, type Place } from '../mail/places';
import { oneAtATime } from '../one-at-a-time';
import { readAhead } from '../read-ahead';
import type { SearchRows } from '../search/search-rows';
import type { Downloads } from './downloads';
import { fetchBodies } from './fetch-bodies';
import { TextStore } from './store-texts';
import { TextProgress } from './text-progress';
import { TextReader } from './text-reader';
import {
  countUnsearched,
  dueAfter,
  unsearchedMessages,
  unsearchedMessagesIn,
} from './unsearched-messages';
import { unsearchedTexts } from './unsearched-texts';

/** By then the search should at least know people and subjects, however slow the line is. */
const LONG_WAIT = 60_000;
/** What the first screen of the inbox opens. */
const FIRST_THREADS = 30;
/** What somebody who tries the program searches for. */
const FIRST_SEARCHED_THREADS = 100;
/** To open another folder takes a server as long as to send dozens of messages. */
const MESSAGES_PER_PORTION = 6000;

/**
 * Fetches texts before anybody opens them: of new messages at once, because the person's mail rules
 * wait for them; of all other mail little by little, because the search finds mail by them.
 */
export class FetchAhead {
  /** Keys of places whose messages are left alone until the next start, or until somebody opens them. */
  private readonly passedOver = new Set<string>();
  private mayReadAll = false;
  /** By people and subjects, what is left for the next days can be found meanwhile. */
  private isRestCovered = false;
  private ended = false;
  private readonly reader: TextReader;

  constructor(
    private readonly engine: Engine,
    private readonly downloads: Downloads,
    private readonly searchRows: SearchRows,
  ) {
    this.reader = new TextReader(engine);
  }

  /** Thousands of texts will have to be read soon. */
  prepare(): void {
    this.reader.startThread();
  }

  /** Texts of messages that were announced as new. */
  async fetchNew(): Promise<void> {
    const { store, account } = this.engine;
    const waiting = store.database.all<{ id: string }>(
      'SELECT id FROM EngineMessage WHERE accountId = ? AND marks & 6 = 2',
      account.id,
    );
    await this.fetch(waiting.map(({ id }) => id));
  }

  /**
   * Texts of the newest conversations in the inbox, before anything else is read: of those in view,
   * and of some more for the search.
   */
  async fetchFirst(): Promise<void> {
    const { store, folders } = this.engine;
    const inbox = folders.withRole('inbox');
    if (!inbox) return;
    const rows = store.database.all<{ id: string }>(
      `SELECT Message.id FROM Message LEFT JOIN MessageBody ON MessageBody.id = Message.id
        WHERE MessageBody.id IS NULL AND threadId IN
          (SELECT id FROM ThreadCategory WHERE value = ?
            ORDER BY lastMessageReceivedTimestamp DESC LIMIT ${FIRST_THREADS})`,
      inbox.id,
    );
    await this.fetch(rows.map(({ id }) => id));
    await this.readTexts();
  }

  /** The whole mailbox is listed now: from here on the search is to know all of it. */
  readAll(): void {
    this.mayReadAll = true;
    this.start();
  }

  /** Call it whenever the search may not know something. */
  start(): void {
    if (this.mayReadAll && !this.ended) void this.readTexts();
  }

  end(): void {
    this.ended = true;
    this.reader.end();
  }

  private readonly readTexts = oneAtATime(async () => {
    const { engine, passedOver, reader } = this;
    const inHand = new Set<string>();
    const inbox = engine.folders.withRole('inbox');
    const after = dueAfter(engine);
    const portions = this.mayReadAll
      ? unsearchedMessages(engine, MESSAGES_PER_PORTION, after)
      : [inbox ? unsearchedMessagesIn(engine, inbox.id, FIRST_SEARCHED_THREADS) : []];
    const isLarge = countUnsearched(engine, after) >= WORTH_A_THREAD;
    if (isLarge) {
      reader.startThread();
      this.downloads.hold();
    }
    const texts = new TextStore(engine);
    const progress = new TextProgress(engine);
    const timer = setTimeout(() => void this.searchRows.coverAll(), LONG_WAIT);
    try {
      const all = unsearchedTexts(engine, { reader, portions, inHand, passedOver });
      let counting: Promise<void> | undefined;
      for await (const threads of readAhead(all, 2)) {
        await (counting ??= progress.start());
        await engine.store.whenRead();
        if (this.ended) return;
        await texts.store(threads);
        for (const { threadId, isLast } of threads) if (isLast) inHand.delete(threadId);
        const places = threads.flatMap(thread => thread.texts.map(({ place }) => place));
        for (const [folderId, read] of groupByFolder(places)) {
          progress.noteRead(folderId, read.length);
        }
        this.downloads.start();
      }
      await (counting ?? progress.start());
      if (this.mayReadAll && after > -Infinity && !this.isRestCovered) {
        this.isRestCovered = true;
        void this.searchRows.coverAll();
      }
    } catch (error) {
      if (!this.ended) engine.log.write('Texts could not be fetched for the search', error);
    } finally {
      clearTimeout(timer);
      if (isLarge) this.downloads.release();
      if (this.mayReadAll) reader.end();
      // Otherwise the memory that a whole mailbox has taken is kept for as long as little happens.
      if (isLarge) void globalThis.gc?.({ execution: 'async', type: 'major' });
    }
  });

  private async fetch(ids: readonly string[]): Promise<void> {
    const places = ids
      .flatMap(id => this.engine.places.of(id).slice(0, 1))
      .filter(place => !this.passedOver.has(keyOf(place)));
    for (const placesThere of groupByFolder(places).values()) await this.fetchFrom(placesThere);
    if (places.length > 0) this.downloads.start();
  }

  /** Messages of one folder. */
  private async fetchFrom(places: readonly Place[]): Promise<void> {
    const { engine } = this;
    const { server: connection, store } = engine;
    const isMissing = ({ messageId }: Place) => store.body(messageId) === undefined;
    try {
      await fetchBodies({ engine, connection, urgency: 'news', isAsked: false }, places);
    } catch (error) {
      if (this.ended) return;
      engine.log.write('Texts could not be fetched ahead', error);
      // The folder does not open just now, or was renamed: that says nothing about its messages.
      if (error instanceof ServerRefusal && error.isOfWholeFolder) return;
      const left = places.filter(isMissing);
      if (error instanceof ConnectionLost && places.length > 1) {
        // Less may come through, and only what alone keeps breaking the line is left alone.
        const middle = Math.ceil(left.length / 2);
        for (const half of [left.slice(0, middle), left.slice(middle)]) {
          if (half.length > 0) await this.fetchFrom(half);
        }
        return;
      }
    }
    // Whatever has no text now cannot be read, or lies elsewhere: then it is tried again there.
    for (const place of places.filter(isMissing)) this.passedOver.add(keyOf(place));
  }
}
