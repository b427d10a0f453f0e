import { Actions } from '../flux/actions';
import type { Category } from '../flux/models/category';
import { Contact } from '../flux/models/contact';
import { Folder } from '../flux/models/folder';
import { Label } from '../flux/models/label';
import type { Message } from '../flux/models/message';
import type { Thread } from '../flux/models/thread';
import { emailIsEquivalent } from '../flux/models/utils/email-addresses';
import { CategoryStore } from '../flux/stores/category-store';
import { ChangeFolderTask } from '../flux/tasks/change-folder-task';
import { ChangeLabelsTask } from '../flux/tasks/change-labels-task';
import type { ChangeMailTask } from '../flux/tasks/change-mail-task';
import { ChangeStarredTask } from '../flux/tasks/change-starred-task';
import { ChangeUnreadTask } from '../flux/tasks/change-unread-task';

/**
 * What an action comes to: a task for the sync engine, nothing, or a failure. A failure that is
 * thrown keeps the actions after it from beginning; one that is returned does not.
 */
type Outcome = ChangeMailTask | Error | undefined;
type Perform = (thread: Thread, value: string | null | undefined, message: Message) => Outcome;

const source = 'Mail Rules';

/** By the key of their template. */
export const MailRulesActions: Readonly<Record<string, Perform>> = {
  markAsRead: thread =>
    thread.unread === false
      ? undefined
      : new ChangeUnreadTask({ unread: false, threads: [thread], source }),

  star: thread =>
    thread.starred === true
      ? undefined
      : new ChangeStarredTask({ starred: true, threads: [thread], source }),

  moveToTrash(thread) {
    const folder = CategoryStore.getTrashCategory(thread.accountId);
    if (!folder) return new Error('Could not find `trash` folder');
    return new ChangeFolderTask({ folder, threads: [thread], source });
  },

  changeFolder(thread, value) {
    if (!value) return new Error('A folder is required.');
    const folder = CategoryStore.byId(thread.accountId, value);
    if (!(folder instanceof Folder)) return new Error('The folder could not be found.');
    return new ChangeFolderTask({ folder, threads: [thread], source });
  },

  applyLabel(thread, value) {
    if (!value) return new Error('A label is required.');
    const label = CategoryStore.byId(thread.accountId, value);
    if (!(label instanceof Label)) return new Error('The label could not be found.');
    return changeOfLabels(thread, { add: [label] });
  },

  moveToLabel(thread, value) {
    if (!value) return new Error('A label is required.');
    const label = CategoryStore.categories(thread.accountId).find(
      ({ id, role }) => id === value || role === value,
    );
    if (!(label instanceof Label)) return new Error('The label could not be found.');
    const others = thread.labels.filter(one => !one.isLockedCategory() && one.id !== label.id);
    return changeOfLabels(thread, { add: [label], remove: others });
  },

  archive(thread) {
    const inbox = CategoryStore.getInboxCategory(thread.accountId);
    if (!inbox) throw new Error('Could not find `inbox` label');
    return changeOfLabels(thread, { remove: [inbox] });
  },

  markAsImportant(thread) {
    const label = CategoryStore.getCategoryByRole(thread.accountId, 'important');
    if (!label) return new Error('Could not find `important` label');
    return changeOfLabels(thread, { add: [label] });
  },

  forward(thread, value, message) {
    // Two people who forward their mail to each other would never come to an end.
    const comesBack = message.from.some(
      sender => sender.isMe() || emailIsEquivalent(sender.email, value),
    );
    // The person has not got to the address yet.
    if (!value || comesBack) return undefined;
    Actions.composeAndSendForward({ thread, message, to: [new Contact({ email: value })] });
    return undefined;
  },

  /** Its effect is on the rules after it. */
  stopProcessing: () => undefined,
};

function changeOfLabels(
  thread: Thread,
  { add = [], remove = [] }: { readonly add?: Category[]; readonly remove?: Category[] },
): ChangeLabelsTask {
  const changes = { labelsToAdd: add, labelsToRemove: remove };
  return new ChangeLabelsTask({ ...changes, threads: [thread], source });
}
