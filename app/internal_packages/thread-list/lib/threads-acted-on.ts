import { FocusedContentStore, type Thread } from 'quenby-exports';
import { fromStore } from 'quenby-observables';
import { combineLatest, map, type Observable } from 'rxjs';
import { ThreadListStore } from './thread-list-store';

type Threads = Observable<readonly Thread[]>;

/** For the toolbar of the open conversation. */
export const openOrSelectedThreads = (): Threads =>
  focusAndSelection().pipe(map(({ focused, selected }) => (focused ? [focused] : selected)));

/** For a toolbar that is there in all layouts. */
export const focusedOrSelectedObservable = (): Threads =>
  focusAndSelection().pipe(
    map(({ focused, selected }) => (selected.length > 0 || !focused ? selected : [focused])),
  );

function focusAndSelection() {
  return combineLatest([
    fromStore(FocusedContentStore),
    ThreadListStore.selectionObservable(),
  ]).pipe(
    map(([focus, selected]) => ({
      focused: focus.focused('thread') as Thread | null | undefined,
      selected: selected as readonly Thread[],
    })),
  );
}
