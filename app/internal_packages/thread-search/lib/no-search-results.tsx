import { Actions, FolderSyncProgressStore, localized } from 'quenby-exports';
import { RetinaImg, SyncingListState, useStores } from 'quenby-component-kit';

interface NoSearchResultsProps {
  readonly searchQuery: string;
  readonly accountIds: readonly string[];
  readonly isSearchingTrash: boolean;
}

/** In place of the list. The search finds mail by its text, which comes later than the mail itself. */
export function NoSearchResults({
  searchQuery,
  accountIds,
  isSearchingTrash,
}: NoSearchResultsProps) {
  const mayFindMore = useStores([FolderSyncProgressStore], () => {
    const progress = FolderSyncProgressStore.getSyncState();
    const folders = accountIds.flatMap(id => Object.values(progress[id] ?? {}));
    return folders.some(({ bodyProgress }) => bodyProgress < 1);
  });
  const searchTrash = () => Actions.searchQuerySubmitted(`${searchQuery} (in:trash OR in:spam)`);
  return (
    <div className="no-search-results">
      <RetinaImg name="ic-emptystate-search.png" mode={RetinaImg.Mode.ContentIsMask} />
      {localized('No search results')}
      {!isSearchingTrash && (
        <button className="btn" onClick={searchTrash}>
          {localized('Search messages in trash and spam')}
        </button>
      )}
      {mayFindMore && <SyncingListState />}
    </div>
  );
}
