import { Actions } from '../flux/actions';
import { FocusedPerspectiveStore } from '../flux/stores/focused-perspective-store';
import { WorkspaceStore } from '../flux/stores/workspace-store';

/**
 * Leads from another view back to the conversations. Drafts and the activity are mailboxes without any, so
 * the inbox takes their place.
 */
export function showMail(): void {
  const { Threads } = WorkspaceStore.Sheet;
  if (FocusedPerspectiveStore.current().sheet() === Threads) Actions.selectRootSheet(Threads!);
  else {
    const accountIds = FocusedPerspectiveStore.sidebarAccountIds();
    Actions.focusDefaultMailboxPerspectiveForAccounts(accountIds);
  }
}
