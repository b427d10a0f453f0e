import {
  DatabaseStore,
  NativeNotifications,
  SoundRegistry,
  Thread,
  localized,
  type Message,
  type NotificationHandle,
} from 'quenby-exports';
import { arrivedMessages, isNews, stillUnread } from './new-messages';
import { buttons, respond, type Announced } from './responses';

type Change = Parameters<Parameters<typeof DatabaseStore.listen>[0]>[0];

/** From this many on, one notification tells of all. */
const SUMMARY_FROM = 5;
const BETWEEN_NOTIFICATIONS_MS = 2000;
const BETWEEN_SOUNDS_MS = 5000;

interface ActiveNotification {
  readonly announced: Announced;
  readonly shown: Promise<NotificationHandle | null>;
}

const idsOf = (models: readonly (Message | Thread)[]) => new Set(models.map(({ id }) => id));
const isInInbox = ({ categories }: Thread) => categories.some(({ role }) => role === 'inbox');
const isPutAway = ({ folder }: Message) => /^(?:trash|spam)$/.test(folder?.role ?? '');

/** Announces mail that arrives in an inbox, one message after the other. */
export class Notifier {
  private readonly activationTime = Date.now();
  private readonly activatedAt = performance.now();
  private unnotifiedQueue: readonly Announced[] = [];
  private hasScheduledNotify = false;
  /** Also those that are only about to be shown. */
  private activeNotifications: readonly ActiveNotification[] = [];
  /** The engine may report an arrival again, for example after its own restart. */
  private readonly announcedIds = new Set<string>();
  private lastSoundRequest = -Infinity;
  readonly unlisten = DatabaseStore.listen(change => this.onDatabaseChanged(change));

  private onDatabaseChanged(change: Change): void {
    if (AppEnv.config.get('core.notifications.enabled') === false) return;
    const isGone = change.type === 'unpersist';
    if (change.objectClass === 'Thread') {
      const threads = change.objects as readonly Thread[];
      const over = idsOf(threads.filter(one => isGone || !one.unread || !isInInbox(one)));
      this.close(({ thread }) => over.has(thread.id));
      return;
    }
    if (change.objectClass === 'Message') {
      // The conversation may go on without it.
      const messages = change.objects as readonly Message[];
      const over = idsOf(messages.filter(one => isGone || !one.unread || isPutAway(one)));
      this.close(({ message }) => over.has(message.id));
    }
    const news = arrivedMessages(change).filter(
      message => isNews(message, this.firstMoment()) && !this.announcedIds.has(message.id),
    );
    if (news.length === 0) return;
    for (const { id } of news) this.announcedIds.add(id);
    this.announce(news).catch(error => AppEnv.reportError(error));
  }

  /** What is older was sent while the program was not there. */
  private firstMoment(): number {
    // The clock may have been set back since; the other one stands still while the computer sleeps.
    return Math.min(this.activationTime, Date.now() - (performance.now() - this.activatedAt));
  }

  /** They have been read, or the person has put them away, here or elsewhere. */
  private close(isOver: (announced: Announced) => boolean): void {
    // Shown after this, a notification would stay.
    this.unnotifiedQueue = this.unnotifiedQueue.filter(announced => !isOver(announced));
    const over = this.activeNotifications.filter(({ announced }) => isOver(announced));
    if (over.length === 0) return;
    for (const { shown } of over) void shown.then(handle => handle?.close());
    this.activeNotifications = this.activeNotifications.filter(active => !over.includes(active));
  }

  private async announce(news: readonly Message[]): Promise<void> {
    const messages = await stillUnread(news);
    if (messages.length === 0) return;
    const threadIds = [...new Set(messages.map(({ threadId }) => threadId))];
    const threads = await DatabaseStore.findAll<Thread>(Thread, [
      Thread.attributes.id.in(threadIds),
    ]);
    const inInbox = messages.flatMap(message => {
      const thread = threads.find(({ id }) => id === message.threadId);
      return thread && isInInbox(thread) ? [{ message, thread }] : [];
    });
    if (inInbox.length === 0) return;
    this.unnotifiedQueue = [...this.unnotifiedQueue, ...inInbox];
    if (this.hasScheduledNotify) return;
    this.playNewMailSound();
    await this.notifyMessages();
  }

  /** Until the queue is empty, with a pause after each notification. */
  private async notifyMessages(): Promise<void> {
    this.hasScheduledNotify = true;
    try {
      while (this.unnotifiedQueue.length > 0) {
        if (this.unnotifiedQueue.length >= SUMMARY_FROM) await this.notifyAll();
        else await this.notifyOne();
        if (this.unnotifiedQueue.length === 0) return;
        await new Promise(resolve => setTimeout(resolve, BETWEEN_NOTIFICATIONS_MS));
      }
    } finally {
      this.hasScheduledNotify = false;
    }
  }

  private async notifyOne(): Promise<void> {
    const [next, ...others] = this.unnotifiedQueue;
    this.unnotifiedQueue = others;
    const { message, thread } = next!;
    const title = message.from[0]?.displayName() ?? 'Unknown';
    const shown = NativeNotifications.displayNotification({
      title,
      subtitle: message.subject || message.snippet,
      body: message.subject ? message.snippet : undefined,
      tag: `thread-${thread.id}`,
      threadId: thread.id,
      messageId: message.id,
      canReply: true,
      replyPlaceholder: localized('Reply to %@...', title),
      actions: buttons(),
      onActivate: activation => respond(next!, activation),
    });
    this.activeNotifications = [...this.activeNotifications, { announced: next!, shown }];
    await shown;
  }

  private async notifyAll(): Promise<void> {
    const all = this.unnotifiedQueue;
    this.unnotifiedQueue = [];
    const senders = all.flatMap(({ message }) => message.from.slice(0, 1));
    await NativeNotifications.displaySummaryNotification({
      count: all.length,
      senders: [...new Set(senders.map(sender => sender.displayName()))],
      onActivate: () => AppEnv.displayWindow(),
    });
  }

  /** Once for a whole stream of mail. */
  private playNewMailSound(): void {
    const now = Date.now();
    const isBurst = now - this.lastSoundRequest < BETWEEN_SOUNDS_MS;
    this.lastSoundRequest = now;
    if (isBurst || AppEnv.config.get('core.notifications.sounds') !== true) return;
    void SoundRegistry.playSound('new-mail');
  }
}
