import { Actions, FocusedContentStore, type Thread } from 'quenby-exports';
import { fromAction, fromStore } from 'quenby-observables';
import { combineLatest, map, merge, type Observable } from 'rxjs';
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
  // The store tells of it a frame later. A key that is pressed before that would archive the
  // conversation that the person has just left.
  const focus = merge(fromStore(FocusedContentStore), fromAction(Actions.setFocus));
  return combineLatest([focus, ThreadListStore.selectionObservable()]).pipe(
    map(([, selected]) => ({
      focused: FocusedContentStore.focused('thread') as Thread | null | undefined,
      selected: selected as readonly Thread[],
    })),
  );
}
