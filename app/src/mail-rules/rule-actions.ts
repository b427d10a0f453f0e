import { Actions } from '../flux/actions';
import type { Category } from '../flux/models/category';
import { Contact } from '../flux/models/contact';
import { certifiedSenderOf } from '../flux/models/contact-name';
import { Folder } from '../flux/models/folder';
import { Label } from '../flux/models/label';
import type { Message } from '../flux/models/message';
import type { Thread } from '../flux/models/thread';
import { emailIsEquivalent } from '../flux/models/utils/email-addresses';
import { AccountStore } from '../flux/stores/account-store';
import { CategoryStore } from '../flux/stores/category-store';
import { ChangeFolderTask } from '../flux/tasks/change-folder-task';
import { ChangeLabelsTask } from '../flux/tasks/change-labels-task';
import type { ChangeMailTask, MailToChange } from '../flux/tasks/change-mail-task';
import { ChangeStarredTask } from '../flux/tasks/change-starred-task';
import { ChangeUnreadTask } from '../flux/tasks/change-unread-task';
import { isForwardAddress } from './forward-address';

/**
 * What an action comes to: a task for the sync engine, nothing, or a failure. A failure that is
 * thrown keeps the actions after it from beginning; one that is returned does not.
 */
type Outcome = ChangeMailTask | readonly ChangeMailTask[] | Error | undefined;

/** What a rule has found. All of it belongs to one account. */
interface FoundMail {
  readonly accountId: string;
  readonly messages: readonly Message[];
  /** The conversations of the messages, each once. */
  readonly threads: readonly Thread[];
  /** What lies elsewhere of a conversation is not what the rule is about. */
  readonly foundIn: (message: Message) => Folder | undefined;
  /** Whether the actions are for these messages only, and not for their conversations. */
  readonly areAlone?: boolean;
}

type Perform = (mail: FoundMail, value: string | null | undefined) => Outcome;

const source = 'Mail Rules';

/** By the key of their template. */
export const MailRulesActions: Readonly<Record<string, Perform>> = {
  markAsRead(mail) {
    const unread = toChange(mail, each => each.unread !== false);
    return unread && new ChangeUnreadTask({ unread: false, ...unread, source });
  },

  star(mail) {
    const unstarred = toChange(mail, each => each.starred !== true);
    return unstarred && new ChangeStarredTask({ starred: true, ...unstarred, source });
  },

  moveToTrash(mail) {
    const folder = CategoryStore.getTrashCategory(mail.accountId);
    return folder ? movesTo(folder, mail) : new Error('Could not find `trash` folder');
  },

  changeFolder(mail, value) {
    if (!value) return new Error('A folder is required.');
    const folder = CategoryStore.byId(mail.accountId, value);
    if (!(folder instanceof Folder)) return new Error('The folder could not be found.');
    return movesTo(folder, mail);
  },

  applyLabel({ accountId, threads }, value) {
    if (!value) return new Error('A label is required.');
    const label = CategoryStore.byId(accountId, value);
    if (!(label instanceof Label)) return new Error('The label could not be found.');
    return changeOfLabels(threads, { add: [label] });
  },

  moveToLabel({ accountId, threads }, value) {
    if (!value) return new Error('A label is required.');
    const label = CategoryStore.categories(accountId).find(
      ({ id, role }) => id === value || role === value,
    );
    if (!(label instanceof Label)) return new Error('The label could not be found.');
    const labels = new Map(threads.flatMap(thread => thread.labels).map(one => [one.id, one]));
    const others = [...labels.values()].filter(
      one => !one.isLockedCategory() && one.id !== label.id,
    );
    return changeOfLabels(threads, { add: [label], remove: others });
  },

  archive({ accountId, threads }) {
    const inbox = CategoryStore.getInboxCategory(accountId);
    if (!inbox) throw new Error('Could not find `inbox` label');
    return changeOfLabels(threads, { remove: [inbox] });
  },

  markAsImportant({ accountId, threads }) {
    const label = CategoryStore.getCategoryByRole(accountId, 'important');
    if (!label) return new Error('Could not find `important` label');
    return changeOfLabels(threads, { add: [label] });
  },

  forward({ messages, threads }, value) {
    // The person has not typed all of the address yet.
    if (!value || !isForwardAddress(value)) return undefined;
    for (const message of messages) {
      // Two people who forward their mail to each other would never come to an end, nor would several accounts here.
      const comesBack = message.from.some(sender => {
        const email = certifiedSenderOf(sender) ?? sender.email;
        return (
          emailIsEquivalent(email, value) ||
          (message.isForwarded() && AccountStore.isMyEmail(email))
        );
      });
      if (comesBack || message.isFromMe()) continue;
      const thread = threads.find(({ id }) => id === message.threadId)!;
      const to = [new Contact({ email: value.trim() })];
      keepUntilSafe(
        new Promise(resolve =>
          Actions.composeAndSendForward({ thread, message, to, whenOver: resolve }),
        ),
      );
    }
    return undefined;
  },

  /** Its effect is on the rules after it. */
  stopProcessing: () => undefined,
};

/** Forwards that only this window knows of yet. */
const beingPrepared = new Set<Promise<void>>();

function keepUntilSafe(forward: Promise<void>): void {
  beingPrepared.add(forward);
  void forward.then(() => beingPrepared.delete(forward));
}

/** Resolves when all forwards up to now would leave without this window, too. */
export async function forwardsAreSafe(): Promise<void> {
  await Promise.all(beingPrepared);
}

/** Nothing when no part of the mail is wanted. */
function toChange(
  { messages, threads, areAlone }: FoundMail,
  isWanted: (mail: Message | Thread) => boolean,
): MailToChange | undefined {
  const wanted = areAlone
    ? { messages: messages.filter(isWanted) }
    : { threads: threads.filter(isWanted) };
  return Object.values(wanted).flat().length > 0 ? wanted : undefined;
}

/** One task for each folder in which the rule has found something. */
function movesTo(
  folder: Category,
  { messages, threads, foundIn, areAlone }: FoundMail,
): ChangeFolderTask[] {
  const found = new Map(messages.map(foundIn).map(previous => [previous?.id, previous]));
  return [...found].map(([id, previousFolder]) => {
    const there = messages.filter(each => foundIn(each)?.id === id);
    const threadIds = new Set(there.map(({ threadId }) => threadId));
    const own = areAlone
      ? { messages: there }
      : { threads: threads.filter(({ id }) => threadIds.has(id)) };
    return new ChangeFolderTask({ folder, ...own, source, previousFolder });
  });
}

function changeOfLabels(
  threads: readonly Thread[],
  { add = [], remove = [] }: { readonly add?: Category[]; readonly remove?: Category[] },
): ChangeLabelsTask {
  return new ChangeLabelsTask({ labelsToAdd: add, labelsToRemove: remove, threads, source });
}
