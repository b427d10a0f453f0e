import { Actions } from '../src/flux/actions';
import { FocusedContentStore } from '../src/flux/stores/focused-content-store';
import { WorkspaceStore } from '../src/flux/stores/workspace-store';
import { closeByGoingBack, followBackButton } from '../src/services/back-button';

/** Lets people go back from a conversation, and from the sheets above the others, as from a page. */
export function leaveViewsByGoingBack(): void {
  const closed: (() => void)[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  const followSoon = () => {
    clearTimeout(timer);
    timer = setTimeout(follow);
  };
  const follow = () => {
    const count = countOpen();
    while (closed.length < count) closed.push(closeByGoingBack(closeTopmost));
    while (closed.length > count) closed.pop()!();
  };
  // Turned on its side, the telephone shows the same conversation elsewhere. Opened anew, it would be left
  // before what lies over it.
  WorkspaceStore.listen(followSoon);
  FocusedContentStore.listen(followSoon);
  follow();
  followBackButton();
}

/** Where there is room, the conversation stands beside the list instead of above it. */
function countOpen(): number {
  const above = WorkspaceStore.sheetStack().length - 1;
  const isBeside = above === 0 && FocusedContentStore.focusedId('thread') !== undefined;
  return isBeside ? 1 : Math.max(0, above);
}

function closeTopmost() {
  if (WorkspaceStore.sheetStack().length > 1) WorkspaceStore.popSheet();
  else Actions.setFocus({ collection: 'thread', item: null });
}
