import type { MailboxPerspective } from '../mailbox-perspective';

export interface SidebarItem {
  readonly id: string;
  readonly name: string;
  readonly iconName: string;
  /** The mailbox that it leads to. */
  readonly perspective: MailboxPerspective;
  /** Among the first items instead of behind the last. */
  readonly insertAtTop?: boolean;
}

/** Adds items to the account sidebar. An extension overrides the hook. */
export class AccountSidebarExtension {
  static sidebarItem(_accountIds: readonly string[]): SidebarItem | undefined {
    return undefined;
  }
}
