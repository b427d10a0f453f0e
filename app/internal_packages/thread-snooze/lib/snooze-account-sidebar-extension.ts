import { MailboxPerspective, localized } from 'quenby-exports';

/** The mailbox of what will come back. */
export class SnoozeAccountSidebarExtension {
  static sidebarItem(accountIds: readonly string[]) {
    return {
      id: 'snoozed',
      name: localized('Snoozed'),
      iconName: 'snoozed.png',
      perspective: MailboxPerspective.forStandardCategories(accountIds, 'snoozed'),
      insertAtTop: true,
    };
  }
}
