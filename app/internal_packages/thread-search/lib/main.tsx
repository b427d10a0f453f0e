import {
  ComponentRegistry,
  Platform,
  WorkspaceStore,
  localized,
  localizedReactFragment,
} from 'quenby-exports';
import { HasTutorialTip } from 'quenby-component-kit';
import { ThreadSearchBar } from './thread-search-bar';

const SearchBarWithTip = HasTutorialTip(ThreadSearchBar, {
  title: localized('Search with ease'),
  instructions: localizedReactFragment(
    'Combine your search queries with Gmail-style terms like %@ and %@ to find anything in your mailbox.',
    <strong>in: folder</strong>,
    <strong>since: "last month"</strong>,
  ),
});

export function activate(): void {
  ComponentRegistry.register(
    SearchBarWithTip,
    // The page in a browser has its search where a window shows the name of the list.
    Platform.isBrowser()
      ? { role: 'ThreadPaneSearch' }
      : { location: WorkspaceStore.Location.ThreadList!.Toolbar },
  );
}

export function deactivate(): void {
  ComponentRegistry.unregister(SearchBarWithTip);
}
