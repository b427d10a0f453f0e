import { isPageNeeded } from '../src/environment/browser/page-leaving';
import { Actions } from '../src/flux/actions';
import { FocusedContentStore } from '../src/flux/stores/focused-content-store';
import { FocusedPerspectiveStore } from '../src/flux/stores/focused-perspective-store';
import { WorkspaceStore } from '../src/flux/stores/workspace-store';
import { closeByGoingBack, followBackButton } from '../src/platform/back-button';
import { showMail } from '../src/services/show-mail';

/** Lets people go back to the inbox from whatever they have opened, as from a page. */
export function leaveViewsByGoingBack(): void {
  const closed: (() => void)[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  const followSoon = () => {
    clearTimeout(timer);
    timer = setTimeout(follow);
  };
  const follow = () => {
    const count = countOpen();
    while (closed.length < count) closed.push(closeByGoingBack(goBack));
    while (closed.length > count) closed.pop()!();
  };
  const goBack = () => {
    closeTopmost();
    // Not later: the tab would get another entry for what is no longer open.
    follow();
  };
  // Turned on its side, the telephone shows the same conversation elsewhere. Opened anew, it would be left
  // before what lies over it.
  WorkspaceStore.listen(followSoon);
  FocusedContentStore.listen(followSoon);
  // At once: the list of folders closes in the same moment, and the mailbox takes its step back over.
  FocusedPerspectiveStore.listen(follow);
  follow();
  followBackButton(isPageNeeded);
}

function countOpen(): number {
  return Number(isAwayFromInbox()) + countAboveList();
}

/** Where there is room, the conversation stands beside the list instead of above it. */
function countAboveList(): number {
  const above = WorkspaceStore.sheetStack().length - 1;
  const isBeside = above === 0 && FocusedContentStore.focusedId('thread') !== undefined;
  return isBeside ? 1 : Math.max(0, above);
}

function isAwayFromInbox(): boolean {
  const mailbox = FocusedPerspectiveStore.current();
  // Until the folders are known, there is no mailbox to go back from.
  return !showsConversations() || (mailbox.accountIds.length > 0 && !mailbox.isInbox());
}

const showsConversations = () => WorkspaceStore.rootSheet() === WorkspaceStore.Sheet.Threads;

function closeTopmost() {
  if (WorkspaceStore.sheetStack().length > 1) WorkspaceStore.popSheet();
  else if (countAboveList() > 0) Actions.setFocus({ collection: 'thread', item: null });
  else if (!showsConversations()) showMail();
  else if (FocusedPerspectiveStore.current().sourcePerspective) Actions.searchQuerySubmitted('');
  else showInbox();
}

function showInbox() {
  const accountIds = FocusedPerspectiveStore.sidebarAccountIds();
  Actions.focusDefaultMailboxPerspectiveForAccounts(accountIds);
}
