import {
  Actions,
  ExpungeAllInFolderTask,
  FocusedPerspectiveStore,
  Folder,
  Platform,
  TaskQueue,
  ThreadCountsStore,
  getCurrentLocale,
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
  const role = folders[0]?.role;
  if (!role || count === 0) return null;

  const isTrash = role === 'trash';
  const word = (isTrash ? localized('Deleted') : localized('Spam')).toLocaleLowerCase(
    getCurrentLocale() ?? undefined,
  );
  const name = isTrash ? localized('trash') : localized('spam');
  const empty = () =>
    Actions.queueTasks(
      folders.map(folder => new ExpungeAllInFolderTask({ accountId: folder.accountId, folder })),
    );
  return (
    <div className="thread-list-empty-folder-bar">
      <div>
        {count > 1
          ? localized(
              'Showing %@ threads with %@ messages',
              count.toLocaleString(Platform.systemLanguage),
              word,
            )
          : localized('Showing 1 thread with %@ messages', word)}
      </div>
      {isBusy ? (
        <RetinaImg name="inline-loading-spinner.gif" style={{ width: 16, height: 16 }} />
      ) : (
        <button className="btn btn-small" onClick={empty}>
          {localized('Empty %@ now', name)}
        </button>
      )}
    </div>
  );
}
ThreadListEmptyFolderBar.displayName = 'ThreadListEmptyFolderBar';

function stateOfFolders() {
  const categories = FocusedPerspectiveStore.current().categories();
  const isEmptied = categories.every(
    category => category instanceof Folder && EMPTIED_ROLES.includes(category.role),
  );
  const folders = isEmptied ? (categories as readonly Folder[]) : [];
  const counts = folders.map(({ id }) => ThreadCountsStore.totalCountForCategoryId(id) ?? 0);
  const isOfFolders = ({ accountId }: ExpungeAllInFolderTask) =>
    folders.some(folder => folder.accountId === accountId);
  return {
    folders,
    count: counts.reduce((sum, each) => sum + each, 0),
    isBusy: TaskQueue.findTasks(ExpungeAllInFolderTask, isOfFolders).length > 0,
  };
}
