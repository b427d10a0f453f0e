import { Actions, CategoryStore, FocusedPerspectiveStore } from 'quenby-exports';

const BETWEEN_LOOKS_MS = 15_000;

/**
 * Has folders looked at when they come into view, and as long as somebody has them there: servers tell only
 * of the inbox, and the sync engines come round to the others every few minutes.
 */
export function followFoldersInView(): () => void {
  const look = () => {
    const inView = FocusedPerspectiveStore.current();
    // Its list shows drafts wherever they lie. What a telephone has begun comes by these folders.
    const categories = inView.drafts
      ? CategoryStore.getCategoriesWithRoles(inView.accountIds, 'drafts')
      : inView.categories();
    const folders = categories.filter(({ role }) => role !== 'inbox');
    if (folders.length > 0) Actions.lookAtFolders(folders);
  };
  const stopListening = FocusedPerspectiveStore.listen(look);
  const timer = setInterval(() => {
    if (document.hasFocus()) look();
  }, BETWEEN_LOOKS_MS);
  return () => {
    stopListening();
    clearInterval(timer);
  };
}
