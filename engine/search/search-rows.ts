import type { Engine } from '../engine';
import { oneAtATime } from '../one-at-a-time';
import { unsearchedMessages } from '../bodies/unsearched-messages';
import { hasSearchRow, refreshSearchRow, writeSearchRow } from './write-search-row';

/** Several changes of a thread often follow each other, and each would index all of its text anew. */
const BEFORE_REFRESH = 1000;
const COVERED_AT_ONCE = 200;

/** Lets the search know where threads lie now, a moment after they were moved or deleted. */
export class SearchRows {
  private timer: NodeJS.Timeout | undefined;
  private ended = false;

  constructor(private readonly engine: Engine) {}

  /** Call it whenever threads may have moved. */
  start(): void {
    if (this.ended) return;
    this.timer ??= setTimeout(() => {
      this.timer = undefined;
      void this.refresh();
    }, BEFORE_REFRESH);
  }

  /**
   * Lets conversations be found by people and subjects whose texts take long to come. The newest first.
   */
  async coverAll(): Promise<void> {
    const { engine } = this;
    try {
      for (const messages of unsearchedMessages(engine, COVERED_AT_ONCE)) {
        if (this.ended) return;
        await engine.store.changeSlowly(messages, (change, { threadId }) => {
          // Its texts may have come meanwhile.
          if (hasSearchRow(change, threadId)) return;
          const texts = change.messagesOfThread(threadId);
          writeSearchRow(change, threadId, texts, ({ snippet }) => snippet);
        });
      }
    } catch (error) {
      this.report(error);
    }
  }

  end(): void {
    this.ended = true;
    clearTimeout(this.timer);
  }

  private readonly refresh = oneAtATime(async () => {
    const { store, account } = this.engine;
    const outdated = store.database.all<{ threadId: string }>(
      'SELECT threadId FROM EngineSearchRow WHERE accountId = ? AND isOutdated',
      account.id,
    );
    const refreshing = store.changeSlowly(outdated, (change, { threadId }) => {
      if (!this.ended) refreshSearchRow(change, threadId);
    });
    await refreshing.catch(error => this.report(error));
  });

  private report(error: unknown): void {
    if (!this.ended) this.engine.log.write('The search could not be brought up to date', error);
  }
}
