import {
  DatabaseStore,
  MailboxPerspective,
  MutableQuerySubscription,
  Thread,
  localized,
  type QueryResultSet,
} from 'quenby-exports';
import { PLUGIN_ID } from './reminder-metadata';

/** The conversations that the person wants to be reminded of, wherever they lie. */
export class SendRemindersMailboxPerspective extends MailboxPerspective {
  /** No other mailbox has it. */
  readonly isReminders = true;
  override readonly name = localized('Reminders');
  override readonly iconName = 'reminders.png';

  override threads() {
    const { pluginMetadata, accountId, lastMessageReceivedTimestamp } = Thread.attributes;
    const query = DatabaseStore.findAll(Thread, [pluginMetadata.contains(PLUGIN_ID)]);
    const [account, ...others] = this.accountIds;
    if (account && others.length === 0) query.where(accountId.equal(account));
    query.order(lastMessageReceivedTimestamp.descending()).limit(0);
    return new MutableQuerySubscription<Thread, QueryResultSet<Thread>>(query, {
      emitResultSet: true,
      updateOnSeparateThread: true,
    });
  }

  override emptyMessage() {
    return localized('No reminders set');
  }

  override canReceiveThreadsFromAccountIds(): boolean {
    return false;
  }

  override canArchiveThreads(): boolean {
    return false;
  }

  override canTrashThreads(): boolean {
    return false;
  }

  override canMoveThreadsTo(): boolean {
    return false;
  }
}
