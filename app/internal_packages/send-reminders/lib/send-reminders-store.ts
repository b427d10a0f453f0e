import {
  Actions,
  DatabaseStore,
  DraftFactory,
  FocusedContentStore,
  Message,
  SendDraftTask,
  claimMoments,
  type DatabaseChangeRecord,
  type Thread,
} from 'quenby-exports';
import { QuenbyStore } from 'quenby-store';
import {
  PLUGIN_ID,
  reminderOf,
  updateReminderMetadata,
  type ReminderMetadata,
} from './reminder-metadata';

/** Reminds the person of mail that nobody has answered, and takes reminders back when somebody has. */
class SendRemindersStoreClass extends QuenbyStore {
  private focused: Thread | null = null;
  /** By conversation, the times that have had their effect: a change on its way may still carry them. */
  private readonly reminded = new Map<string, number>();

  activate(): void {
    this.listenTo(FocusedContentStore, this.focusChanged);
    this.listenTo(DatabaseStore, this.databaseChanged);
  }

  deactivate(): void {
    this.stopListeningToAll();
  }

  private databaseChanged({ type, objectClass, objects }: DatabaseChangeRecord): void {
    // Every window hears of it.
    if (!AppEnv.isMainWindow() || objectClass !== 'Thread' || type === 'unpersist') return;
    for (const thread of objects as readonly Thread[]) {
      const reminder = reminderOf(thread);
      if (!reminder?.expiration) continue;
      if (this.reminded.get(thread.id) === reminder.expiration.getTime()) continue;
      const isDue = type === 'metadata-expiration' && reminder.expiration.getTime() <= Date.now();
      if (isDue) this.reminded.set(thread.id, reminder.expiration.getTime());
      else if (!hasNewMail(thread, reminder)) continue;
      this.lookAt(thread, reminder, isDue).catch(error => AppEnv.reportError(error));
    }
  }

  private async lookAt(thread: Thread, reminder: ReminderMetadata, isDue: boolean): Promise<void> {
    // Not before it is due: what was deleted may be taken back.
    if ((await isAnswered(thread, reminder)) || (isDue && isDeleted(thread))) {
      return updateReminderMetadata(thread, {});
    }
    if (!isDue) return;
    const [isOurs] = await claimMoments(thread.accountId, [thread], PLUGIN_ID);
    if (isOurs) await remind(thread, reminder);
    // Whoever does it may break down, and then we are told once more.
    else this.reminded.delete(thread.id);
  }

  /** Whoever moves on has seen what they were to be reminded of. */
  private focusChanged(): void {
    const focused = FocusedContentStore.focused('thread') as Thread | null;
    const former = this.focused;
    this.focused = focused;
    if (!former || former.id === focused?.id) return;
    if (reminderOf(former)?.shouldNotify) void updateReminderMetadata(former, {});
  }
}

export const SendRemindersStore = new SendRemindersStoreClass();

/**
 * In seconds, as reminders keep it. While a mailbox is being read anew it can lie further back for a
 * while: only a later time means an answer.
 */
export function lastReplyTimestampOf({ lastMessageReceivedTimestamp }: Thread): number {
  return Number(lastMessageReceivedTimestamp ?? 0) / 1000;
}

function hasNewMail(thread: Thread, { lastReplyTimestamp }: ReminderMetadata): boolean {
  return lastReplyTimestampOf(thread) > (lastReplyTimestamp ?? -1);
}

async function isAnswered(thread: Thread, reminder: ReminderMetadata): Promise<boolean> {
  if (!hasNewMail(thread, reminder)) return false;
  const { sentHeaderMessageId, lastReplyTimestamp = -1 } = reminder;
  if (!sentHeaderMessageId) return true;
  const messages = await DatabaseStore.findAll<Message>(Message, { threadId: thread.id });
  return messages.some(
    message =>
      Number(message.date) > lastReplyTimestamp * 1000 &&
      // Sent from an alias that only another device knows, it counts as received here.
      message.headerMessageId !== sentHeaderMessageId &&
      !message.draft &&
      !message.isFromMe() &&
      message.folder?.role !== 'spam' &&
      // "I am out of the office until the 18th."
      !message.isAutomatic,
  );
}

/** On this device or another: who has thrown a letter away waits for no answer to it. */
function isDeleted({ categories }: Thread): boolean {
  return categories.length > 0 && categories.every(({ role }) => role === 'trash');
}

/** A new message brings the conversation to the top in every mail program. */
async function remind(thread: Thread, reminder: ReminderMetadata): Promise<void> {
  const { sentHeaderMessageId } = reminder;
  const draft = await DraftFactory.createDraftForResurfacing(
    thread,
    sentHeaderMessageId,
    REMINDER_TEXT,
  );
  // Both at once, or the program could end in between. The message comes second: it would look like an
  // answer, and take the reminder back.
  void updateReminderMetadata(thread, { ...reminder, expiration: null, shouldNotify: true });
  Actions.queueTask(SendDraftTask.forSending(draft, { silent: true }));
}

const REMINDER_TEXT =
  '<p><strong>Quenby Reminder:</strong> This thread has been moved to the top of<br/>' +
  'your inbox by Quenby because no one has replied to your message.</p>' +
  '<p>--The Kestova Team</p>';
