import { Matcher } from '../flux/attributes/matcher';
import type { Category } from '../flux/models/category';
import { Message } from '../flux/models/message';
import { Thread } from '../flux/models/thread';
import { DatabaseStore } from '../flux/stores/database-store';
import { MailRulesProcessor } from './mail-rules-processor';

/** How far the rules have been applied to an inbox. */
export interface ReprocessProgress {
  /** Of messages. */
  readonly count: number;
  /** When the oldest conversation done so far was received; null at the beginning. */
  readonly lastTimestamp: Date | null;
  readonly inboxCategoryId: string;
}

const BATCH_SIZE = 50;
/** So that the window and the sync engine come to other things. */
const PAUSE_MS = 500;

const { id, categories, lastMessageReceivedTimestamp: received } = Thread.attributes;

/** Applies the rules of an account to the mail in its inbox, from the newest to the oldest. */
export class InboxRun {
  progress: ReprocessProgress;
  private isStopped = false;
  /** Conversations of the same second as the oldest: the next batch begins among them. */
  private doneInLastSecond: readonly string[] = [];

  constructor(inbox: Category) {
    this.progress = { count: 1, lastTimestamp: null, inboxCategoryId: inbox.id };
  }

  /** Resolves when everything is done, or the run has been stopped. */
  async run(tellOfProgress: () => void): Promise<void> {
    while (!this.isStopped) {
      const threads = await this.nextThreads();
      if (this.isStopped || threads.length === 0) return;
      const threadId = threads.map(thread => thread.id);
      const messages = await DatabaseStore.findAll<Message>(Message, { threadId });
      if (this.isStopped) return;
      await MailRulesProcessor.processMessages(messages, { forReprocessing: true });
      if (this.isStopped) return;
      this.advance(threads, messages.length);
      tellOfProgress();
      await new Promise(resolve => setTimeout(resolve, PAUSE_MS));
    }
  }

  /** What is being done at the moment comes to its end. */
  stop(): void {
    this.isStopped = true;
  }

  private nextThreads(): PromiseLike<Thread[]> {
    const { inboxCategoryId, lastTimestamp } = this.progress;
    const query = DatabaseStore.findAll<Thread>(Thread, [categories.contains(inboxCategoryId)]);
    if (lastTimestamp) {
      const sameSecond = new Matcher.And([
        received.equal(lastTimestamp),
        id.notIn(this.doneInLastSecond),
      ]);
      query.whereAny([received.lessThan(lastTimestamp), sameSecond]);
    }
    return query.order(received.descending()).limit(BATCH_SIZE);
  }

  private advance(threads: readonly Thread[], messageCount: number): void {
    const { count, lastTimestamp, inboxCategoryId } = this.progress;
    const oldest = threads.at(-1)!.lastMessageReceivedTimestamp;
    const isOfOldest = (time: Date | null) => time?.getTime() === oldest.getTime();
    this.doneInLastSecond = [
      ...(isOfOldest(lastTimestamp) ? this.doneInLastSecond : []),
      ...threads
        .filter(thread => isOfOldest(thread.lastMessageReceivedTimestamp))
        .map(thread => thread.id),
    ];
    this.progress = { count: count + messageCount, lastTimestamp: oldest, inboxCategoryId };
  }
}
