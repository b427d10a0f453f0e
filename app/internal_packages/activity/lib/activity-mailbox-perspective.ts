import { MailboxPerspective, WorkspaceStore } from 'quenby-exports';

/** Stands for the Activity view of some accounts. It has no mail of its own. */
export class ActivityMailboxPerspective extends MailboxPerspective {
  override sheet() {
    return WorkspaceStore.Sheet.Activity;
  }

  override threads() {
    return null;
  }

  override canReceiveThreadsFromAccountIds(): boolean {
    return false;
  }
}
