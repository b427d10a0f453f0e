import {
  Actions,
  ComponentRegistry,
  FocusedPerspectiveStore,
  Platform,
  WorkspaceStore,
  localized,
  localizedReactFragment,
} from 'quenby-exports';
import { HasTutorialTip } from 'quenby-component-kit';
import { SearchMailboxPerspective } from './search-mailbox-perspective';
import { ThreadSearchBar } from './thread-search-bar';

const SearchBarWithTip = HasTutorialTip(ThreadSearchBar, {
  title: localized('Search with ease'),
  instructions: localizedReactFragment(
    'Combine your search queries with Gmail-style terms like %@ and %@ to find anything in your mailbox.',
    <strong>in: folder</strong>,
    <strong>since: "last month"</strong>,
  ),
});

let commands: ReturnType<typeof AppEnv.commands.add>;

/** Once nothing lies over the results, and none is selected. */
function leaveSearch({ target }: Event): void {
  const isWriting = (target as Element).closest('input, textarea, [contenteditable]') !== null;
  const isSearch = FocusedPerspectiveStore.current() instanceof SearchMailboxPerspective;
  if (isSearch && !isWriting && WorkspaceStore.topSheet()?.root) Actions.searchQuerySubmitted('');
}

export function activate(): void {
  // Behind the list, which listens at the body and keeps the first press for its selection.
  commands = AppEnv.commands.add(document, 'core:pop-sheet', leaveSearch);
  ComponentRegistry.register(
    SearchBarWithTip,
    // The page in a browser has its search where a window shows the name of the list.
    Platform.isBrowser()
      ? { role: 'ThreadPaneSearch' }
      : { location: WorkspaceStore.Location.ThreadList!.Toolbar },
  );
}

export function deactivate(): void {
  commands.dispose();
  ComponentRegistry.unregister(SearchBarWithTip);
}
