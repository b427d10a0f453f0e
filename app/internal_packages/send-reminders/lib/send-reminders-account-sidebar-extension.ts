import { localized } from 'quenby-exports';
import { SendRemindersMailboxPerspective } from './send-reminders-mailbox-perspective';

/** The mailbox of conversations with a reminder. */
export class SendRemindersAccountSidebarExtension {
  static sidebarItem(accountIds: readonly string[]) {
    return {
      id: 'Reminders',
      name: localized('Reminders'),
      iconName: 'reminders.png',
      perspective: new SendRemindersMailboxPerspective(accountIds),
      insertAtTop: true,
    };
  }
}
