import type {} from '../../global/app-env';
import * as ExtensionRegistry from '../../registries/extension-registry';
import { SanitizeTransformer } from '../../services/sanitize-transformer';
import { shownPartOf } from '../../services/shown-part';
import { withoutStackedMarks } from '../../utils/stacked-marks';
import type { Message } from '../models/message';
import type { DatabaseChangeRecord } from './database-change-record';
import { DatabaseStore } from './database-store';

/** What is displayed of a message. */
export interface ProcessedBody {
  /** HTML, or plain text when that is what was sent. */
  readonly body: string;
  /** Whether this is only the beginning of a very long message. */
  readonly clipped: boolean;
}

type Callback = (result: ProcessedBody) => void;

interface Subscription {
  message: Message;
  readonly callback: Callback;
}

interface KnownBody {
  /** With the text of which it is made. */
  readonly message: Message;
  /** As it is before extensions change it. */
  readonly clean: Promise<ProcessedBody>;
  readonly made: Promise<ProcessedBody>;
  result?: ProcessedBody;
}

interface PendingUpdate {
  /** With the text, if one of the latest changes has brought it. */
  readonly changed: Message;
  readonly timer: ReturnType<typeof setTimeout>;
}

const MOST_CACHED = 51;
const SETTLED_AFTER_MS = 250;

/** Turns what strangers have sent into what may be displayed, and keeps it for the next time. */
class MessageBodyProcessorClass {
  /** By message id; the result that was added first is also the first to go. */
  private readonly cache = new Map<string, KnownBody>();
  private subscriptions: readonly Subscription[] = [];
  private readonly pendingUpdates = new Map<string, PendingUpdate>();

  constructor() {
    DatabaseStore.listen(change => this.dataChanged(change));
  }

  /**
   * @param sendInitial whether to give a first result, in a moment
   * @returns what ends the subscription
   */
  subscribe(message: Message, sendInitial: boolean, callback: Callback): () => void {
    const subscription: Subscription = { message, callback };
    this.subscriptions = [...this.subscriptions, subscription];
    if (sendInitial) setTimeout(() => void this.deliverAnew(subscription));
    return () => {
      this.subscriptions = this.subscriptions.filter(each => each !== subscription);
    };
  }

  /** Whoever asks may have an older text than the one that is being made ready, such as that of a draft just sent. */
  retrieve(message: Message): Promise<ProcessedBody> {
    return this.cache.get(message.id)?.made ?? this.make(message);
  }

  retrieveCached(message: Message): ProcessedBody | null {
    return this.cache.get(message.id)?.result ?? null;
  }

  /** All of a message, however long it is. */
  processUnclipped(message: Message): Promise<ProcessedBody> {
    return extended(
      message,
      cleaned(message, ({ body }) => body!),
    );
  }

  /** Tells the message's subscribers if there is something else to display now. */
  async updateCacheForMessage(changed: Message): Promise<void> {
    const before = this.cache.get(changed.id);
    const subscriptions = () => this.subscriptions.filter(each => each.message.id === changed.id);
    const message = changed.clone();
    // Changes often come without the body, which lies in a table of its own.
    message.body ||= before?.message.body || subscriptions()[0]?.message.body;
    if (!message.body) return;

    const result = await this.make(message);
    const latest = this.cache.get(message.id);
    if ((latest && latest.message !== message) || result.body === before?.result?.body) return;
    for (const subscription of subscriptions()) {
      subscription.message = message;
      subscription.callback(result);
    }
  }

  /** For when extensions would make something else of the same messages. */
  resetCache(): void {
    this.cache.clear();
    for (const subscription of this.subscriptions) void this.deliverAnew(subscription);
  }

  private async deliverAnew(subscription: Subscription): Promise<void> {
    if (!this.subscriptions.includes(subscription)) return;
    const result = await this.retrieve(subscription.message);
    if (this.subscriptions.includes(subscription)) subscription.callback(result);
  }

  private dataChanged({ objectClass, objects, type }: DatabaseChangeRecord): void {
    if (objectClass !== 'Message') return;
    for (const message of objects as readonly Message[]) {
      const pending = this.pendingUpdates.get(message.id);
      clearTimeout(pending?.timer);
      this.pendingUpdates.delete(message.id);
      // What another device has sent of a draft gets the draft's id, and may say something else.
      if (type === 'unpersist') this.cache.delete(message.id);
      if (!this.cache.has(message.id)) continue;
      const changed = message.clone();
      changed.body ??= pending?.changed.body;
      const update = () => {
        this.pendingUpdates.delete(message.id);
        void this.updateCacheForMessage(changed);
      };
      this.pendingUpdates.set(message.id, { changed, timer: setTimeout(update, SETTLED_AFTER_MS) });
    }
  }

  private make(message: Message): Promise<ProcessedBody> {
    const { id } = message;
    const before = this.cache.get(id);
    const isKnown = before && hasSameText(before.message, message);
    const clean = isKnown ? before.clean : cleaned(message, shownPartOf);
    const known: KnownBody = { message, clean, made: extended(message, clean) };
    this.cache.delete(id);
    if (this.cache.size >= MOST_CACHED) this.cache.delete(this.cache.keys().next().value!);
    this.cache.set(id, known);
    known.made.then(
      result => (known.result = result),
      () => this.cache.get(id) === known && this.cache.delete(id),
    );
    return known.made;
  }
}

/** Most changes leave it as it is: somebody has read the message, for example. */
function hasSameText(one: Message, other: Message): boolean {
  return one.body === other.body && one.plaintext === other.plaintext;
}

async function cleaned(
  message: Message,
  partOf: (message: Message) => string,
): Promise<ProcessedBody> {
  if (typeof message.body !== 'string') return { body: '', clipped: false };
  const text = partOf(message);
  const clipped = text.length < message.body.length;
  const body = message.plaintext ? withoutStackedMarks(text) : await SanitizeTransformer.run(text);
  return { body, clipped };
}

async function extended(message: Message, clean: Promise<ProcessedBody>): Promise<ProcessedBody> {
  const { body, clipped } = await clean;
  const isHTML = typeof message.body === 'string' && !message.plaintext;
  return { body: isHTML ? withExtensions(message, body) : body, clipped };
}

function withExtensions(message: Message, cleanBody: string): string {
  let body = cleanBody;
  for (const extension of ExtensionRegistry.MessageView.extensions()) {
    if (!extension.formatMessageBody) continue;
    const shown = message.clone();
    shown.body = body;
    try {
      extension.formatMessageBody({ message: shown });
      body = shown.body;
    } catch (error) {
      AppEnv.reportError(error);
    }
  }
  return body;
}

export const MessageBodyProcessor = new MessageBodyProcessorClass();
