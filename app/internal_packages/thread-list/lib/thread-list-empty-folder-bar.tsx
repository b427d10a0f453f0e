/*
 * Draws a bar over the list when the mailbox in view consists of nothing but trash or spam
 * folders, with a button that deletes their content for good. stateOfFolders derives the folders,
 * their thread count and the busy flag from the three stores, and without a folder or a thread the
 * component draws nothing. A click asks first and then queues one expunge task for each folder;
 * while TaskQueue finds such a task, a spinner stands in place of the button.
 */
import {
  AccountStore,
  Actions,
  CategoryStore,
  ExpungeAllInFolderTask,
  FocusedPerspectiveStore,
  Folder,
  Platform,
  TaskQueue,
  ThreadCountsStore,
  isDeletionWanted,
  isGmailTrashHidden,
  localized,
} from 'quenby-exports';
import { RetinaImg, useStores } from 'quenby-component-kit';

const EMPTIED_ROLES = ['trash', 'spam'];

/** Over spam and deleted mail: says how much of it there is, and gets rid of it for good. */
export function ThreadListEmptyFolderBar() {
  const { folders, count, isBusy } = useStores(
    [TaskQueue, ThreadCountsStore, FocusedPerspectiveStore],
    stateOfFolders,
  );
  // The first folder decides whether the words are those for trash or for spam. Without folders
  // the role is undefined, which hides the bar.
  const role = folders[0]?.role;
  if (!role || count === 0) return null;

  const texts = role === 'trash' ? textsOfTrash(count) : textsOfSpam(count);
  const empty = async () => {
    // Somebody else's mailbox may be among them.
    const labels = AccountStore.accounts().length > 1 ? labelsOf(folders) : [];
    // The question comes first, then each account label on a line of its own. A refusal returns
    // before anything is queued.
    if (!(await isDeletionWanted([texts.question, ...labels].join('\n')))) return;
    Actions.queueTasks(
      folders.map(folder => new ExpungeAllInFolderTask({ accountId: folder.accountId, folder })),
    );
  };
  return (
    <div className="thread-list-empty-folder-bar">
      <div>{texts.content}</div>
      {isBusy ? (
        <RetinaImg name="inline-loading-spinner.gif" style={{ width: 16, height: 16 }} />
      ) : (
        <button className="btn btn-small" onClick={() => void empty()}>
          {texts.empty}
        </button>
      )}
    </div>
  );
}
ThreadListEmptyFolderBar.displayName = 'ThreadListEmptyFolderBar';

function labelsOf(folders: readonly Folder[]): string[] {
  // A folder with a count of zero or an unknown one is left out, so the question names just the
  // accounts that lose something.
  const filled = folders.filter(({ id }) => ThreadCountsStore.totalCountForCategoryId(id));
  return AccountStore.accountsForItems(filled).map(({ label }) => label);
}

const textsOfTrash = (count: number) => ({
  content:
    count > 1
      ? localized('Showing %@ threads with deleted messages', shown(count))
      : localized('Showing 1 thread with deleted messages'),
  empty: localized('Empty trash now'),
  question: questionAbout(count),
});

const textsOfSpam = (count: number) => ({
  content:
    count > 1
      ? localized('Showing %@ threads with spam messages', shown(count))
      : localized('Showing 1 thread with spam messages'),
  empty: localized('Empty spam now'),
  question: questionAbout(count),
});

const questionAbout = (count: number) =>
  count > 1
    ? localized('%@ conversations will be deleted for good.', shown(count))
    : localized('1 conversation will be deleted for good.');

const shown = (count: number) => count.toLocaleString(Platform.systemLanguage);

const canBeEmptied = ({ accountId, role }: Folder) =>
  role !== 'trash' || !isGmailTrashHidden(CategoryStore.categories(accountId));

function stateOfFolders() {
  const categories = FocusedPerspectiveStore.current().categories();
  // One category of another kind is enough to turn the bar off. An empty list passes this test
  // too, but yields no folders and so no bar.
  const isEmptied = categories.every(
    category => category instanceof Folder && EMPTIED_ROLES.includes(category.role),
  );
  const folders = isEmptied ? (categories as readonly Folder[]).filter(canBeEmptied) : [];
  // An unknown count adds 0: folders with 12 and undefined give 12.
  const counts = folders.map(({ id }) => ThreadCountsStore.totalCountForCategoryId(id) ?? 0);
  const isOfFolders = ({ accountId }: ExpungeAllInFolderTask) =>
    folders.some(folder => folder.accountId === accountId);
  return {
    folders,
    count: counts.reduce((sum, each) => sum + each, 0),
    isBusy: TaskQueue.findTasks(ExpungeAllInFolderTask, isOfFolders).length > 0,
  };
}
