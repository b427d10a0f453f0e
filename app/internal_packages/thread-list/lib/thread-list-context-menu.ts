import {
  Actions,
  DatabaseStore,
  FocusedPerspectiveStore,
  Platform,
  TaskFactory,
  Thread,
  forwardAsAttachment,
  localized,
  threadIdOfRow,
  type Contact,
} from 'quenby-exports';
import { newestMessageOf } from './newest-message';
import { openCreateRuleDialog } from './open-create-rule-dialog';
import { queueTasks } from './queue-tasks';
import { saveAsEml } from './save-as-eml';

type TemplateItem = Parameters<typeof Platform.menuBridge.popupTemplate>[0][number];
type MenuItem = Exclude<TemplateItem, false | null | undefined>;
/** Null for what is not offered. */
type MaybeItem = MenuItem | null;

const SOURCE = 'Context Menu: Thread List';
const SEPARATOR: MenuItem = { type: 'separator' };
const LONGEST_SUBJECT = 35;
const BEHAVIOR = 'prefer-existing-if-pristine';

/** What can be done to the conversations under the pointer. */
export class ThreadListContextMenu {
  readonly threadIds: readonly string[];
  readonly accountIds: readonly string[];
  private threads: readonly Thread[] = [];

  /** @param threadIds of rows, which may stand for single messages */
  constructor({
    threadIds = [],
    accountIds = [],
  }: {
    readonly threadIds?: readonly string[];
    readonly accountIds?: readonly string[];
  }) {
    this.threadIds = [...new Set(threadIds.map(threadIdOfRow))];
    this.accountIds = accountIds;
  }

  async displayMenu(): Promise<void> {
    Platform.menuBridge.popupTemplate(await this.menuItemTemplate());
  }

  async menuItemTemplate(): Promise<MenuItem[]> {
    this.threads = await DatabaseStore.modelify(Thread, this.threadIds);
    const items = await Promise.all<MaybeItem>([
      this.findWithFrom(),
      this.findWithSubject(),
      SEPARATOR,
      this.replyItem(),
      this.replyAllItem(),
      this.forwardItem(),
      this.forwardAsAttachmentItem(),
      SEPARATOR,
      this.archiveItem(),
      this.markAsReadItem(),
      this.starItem(),
      SEPARATOR,
      this.createRuleItem(),
      SEPARATOR,
      this.trashItem(),
      this.markAsSpamItem(),
      SEPARATOR,
      this.createMailboxLinkItem(),
      SEPARATOR,
      this.saveAsEmlItem(),
    ]);
    return withoutSpareSeparators(items.filter(item => item !== null));
  }

  /** Some things can only be done to one conversation. */
  private get onlyThread(): Thread | null {
    return this.threadIds.length === 1 ? (this.threads[0] ?? null) : null;
  }

  private findWithFrom(): MaybeItem {
    const email = this.onlyThread && otherParticipantOf(this.onlyThread)?.email;
    if (!email) return null;
    return {
      label: localized('Search for %@', email),
      click: () => Actions.searchQuerySubmitted(quoted(email)),
    };
  }

  private findWithSubject(): MaybeItem {
    const thread = this.onlyThread;
    if (!thread) return null;
    const subject = thread.subject ?? '';
    const isLong = subject.length > LONGEST_SUBJECT;
    const shown = isLong ? `${subject.slice(0, LONGEST_SUBJECT)}...` : subject;
    return {
      label: localized('Search for %@', shown),
      click: () => Actions.searchQuerySubmitted(`subject:${quoted(subject)}`),
    };
  }

  private replyItem(): MaybeItem {
    const thread = this.onlyThread;
    if (!thread) return null;
    const reply = { threadId: thread.id, popout: true, type: 'reply', behavior: BEHAVIOR } as const;
    return { label: localized('Reply'), click: () => Actions.composeReply(reply) };
  }

  private async replyAllItem(): Promise<MaybeItem> {
    const thread = this.onlyThread;
    if (!thread) return null;
    const newest = await newestMessageOf(thread);
    if (!newest?.canReplyAll()) return null;
    const type = 'reply-all';
    const reply = { threadId: thread.id, popout: true, type, behavior: BEHAVIOR } as const;
    return { label: localized('Reply All'), click: () => Actions.composeReply(reply) };
  }

  private forwardItem(): MaybeItem {
    const thread = this.onlyThread;
    if (!thread) return null;
    const forward = { threadId: thread.id, popout: true };
    return { label: localized('Forward'), click: () => Actions.composeForward(forward) };
  }

  private forwardAsAttachmentItem(): MaybeItem {
    const thread = this.onlyThread;
    if (!thread) return null;
    const forward = async () => {
      const newest = await newestMessageOf(thread);
      if (newest) await forwardAsAttachment(newest);
    };
    return {
      label: localized('Forward as Attachment'),
      click: () => void forward().catch(error => AppEnv.reportError(error)),
    };
  }

  private archiveItem(): MaybeItem {
    if (!FocusedPerspectiveStore.current().canArchiveThreads(this.threads)) return null;
    return {
      label: localized('Archive'),
      click: () => queueTasks(() => TaskFactory.tasksForArchiving(this.move)),
    };
  }

  private markAsReadItem(): MenuItem {
    const areRead = this.threads.every(({ unread }) => unread === false);
    return {
      label: areRead ? localized('Mark as Unread') : localized('Mark as Read'),
      click: () => queueTasks(() => TaskFactory.tasksForInvertingUnread(this.gesture)),
    };
  }

  private starItem(): MenuItem {
    const areUnstarred = this.threads.every(({ starred }) => starred === false);
    const removal =
      this.threadIds.length > 1 ? localized('Remove Stars') : localized('Remove Star');
    return {
      label: areUnstarred ? localized('Star') : removal,
      click: () => queueTasks(() => TaskFactory.tasksForInvertingStarred(this.gesture)),
    };
  }

  private createRuleItem(): MaybeItem {
    const thread = this.onlyThread;
    const participant = thread && otherParticipantOf(thread);
    if (!participant?.email) return null;
    const create = () => openCreateRuleDialog(thread!, participant);
    return {
      label: localized('Create Rule From This Email...'),
      click: () => void create().catch(error => AppEnv.reportError(error)),
    };
  }

  private trashItem(): MaybeItem {
    if (!FocusedPerspectiveStore.current().canMoveThreadsTo(this.threads, 'trash')) return null;
    return {
      label: localized('Trash'),
      click: () => queueTasks(() => TaskFactory.tasksForMovingToTrash(this.move)),
    };
  }

  private markAsSpamItem(): MenuItem {
    const isSpam = this.threads.every(({ folders }) => folders.some(({ role }) => role === 'spam'));
    const tasksFor = isSpam
      ? TaskFactory.tasksForMarkingNotSpam
      : TaskFactory.tasksForMarkingAsSpam;
    return {
      label: isSpam ? localized('Mark as Not Spam') : localized('Mark as Spam'),
      click: () => queueTasks(() => tasksFor(this.move)),
    };
  }

  private createMailboxLinkItem(): MaybeItem {
    const thread = this.onlyThread;
    // Only the program opens such links.
    if (!thread || Platform.isBrowser()) return null;
    const copyLink = async () => {
      const current = await DatabaseStore.find<Thread>(Thread, thread.id);
      if (current) Platform.clipboardBridge.writeText(current.getMailboxPermalink());
    };
    return { label: localized('Copy mailbox permalink'), click: () => void copyLink() };
  }

  private saveAsEmlItem(): MenuItem {
    const { length } = this.threadIds;
    return {
      label:
        length > 1
          ? localized('Save %1$@ threads as .eml...', length)
          : localized('Save as .eml...'),
      click: () => void saveAsEml(this.threads),
    };
  }

  private get gesture() {
    return { threads: this.threads, source: SOURCE };
  }

  private get move() {
    return { ...this.gesture, from: FocusedPerspectiveStore.current() };
  }
}

/** For the query language, in which a quoted text ends at the next quotation mark. */
const quoted = (text: string) => `"${text.replaceAll('"', ' ')}"`;

/** The first one who is not the user; mail to oneself has nobody else. */
function otherParticipantOf({ participants = [] }: Thread): Contact | undefined {
  return participants.find(contact => !contact.isMe()) ?? participants[0];
}

function withoutSpareSeparators(items: readonly MenuItem[]): MenuItem[] {
  const isSeparator = (item: MenuItem | undefined) => !item || item.type === 'separator';
  return items.filter((item, index) => {
    const isLast = index === items.length - 1;
    return !isSeparator(item) || !(isLast || isSeparator(items[index - 1]));
  });
}
