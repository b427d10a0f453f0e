import {
  Actions,
  SyncbackMetadataTask,
  type DraftEditingSession,
  type Message,
  type Thread,
} from 'quenby-exports';

/** Also the name of this package. */
export const PLUGIN_ID = 'send-reminders';
export const PLUGIN_NAME = 'Send Reminders';

/** For a conversation, while its message is still a draft. The sync engine moves it when that is sent. */
export const THREAD_PLUGIN_ID = `thread:${PLUGIN_ID}`;

/** What a conversation keeps about its reminder. Each value takes the place of all of the former one. */
export interface ReminderMetadata {
  /** When to remind if nobody has answered. None once that has happened. */
  readonly expiration?: Date | null;
  /** The person was reminded, and has not looked yet. */
  readonly shouldNotify?: boolean;
  /** The message that waits for an answer. */
  readonly sentHeaderMessageId?: string | null;
  /** When the last message had arrived by then, in seconds since 1970. Another time means an answer. */
  readonly lastReplyTimestamp?: number;
}

const KEYS = ['expiration', 'shouldNotify', 'sentHeaderMessageId', 'lastReplyTimestamp'];

export function reminderOf(thread: Thread): ReminderMetadata | null {
  return thread.metadataForPluginId<ReminderMetadata>(PLUGIN_ID);
}

export function reminderDateFor(draftOrThread: Message | Thread | null | undefined): Date | null {
  const value =
    draftOrThread?.metadataForPluginId<ReminderMetadata>(THREAD_PLUGIN_ID) ??
    draftOrThread?.metadataForPluginId<ReminderMetadata>(PLUGIN_ID);
  return value?.expiration ?? null;
}

/** @param value `{}` for no reminder */
export async function updateReminderMetadata(
  model: Thread,
  value: ReminderMetadata,
): Promise<void> {
  check(value);
  Actions.queueTask(
    SyncbackMetadataTask.forSaving({ model, pluginId: PLUGIN_ID, value: { ...value } }),
  );
}

export async function updateDraftReminderMetadata(
  { changes }: DraftEditingSession,
  value: ReminderMetadata,
): Promise<void> {
  check(value);
  // An untouched draft would go away together with its window.
  changes.add({ pristine: false });
  changes.addPluginMetadata(THREAD_PLUGIN_ID, value);
}

/** A wrong time would remind at once or never, long after the mistake. */
function check(value: ReminderMetadata): void {
  const { expiration, lastReplyTimestamp } = value;
  if (expiration && !(expiration instanceof Date)) {
    throw new Error(`"expiration" should always be absent or a date. Received ${expiration}`);
  }
  if (lastReplyTimestamp && lastReplyTimestamp >= Date.now() / 100) {
    throw new Error(
      `"lastReplyTimestamp" should always be a unix timestamp in seconds. Received ${lastReplyTimestamp}`,
    );
  }
  const others = Object.keys(value).filter(key => !KEYS.includes(key));
  if (others.length > 0) throw new Error(`Unexpected keys in metadata: ${others.join(',')}`);
}
