import type { Thread } from 'quenby-exports';
import { reminderOf } from './reminder-metadata';

/** Marks the conversations that are back, and those that may come back. */
export class SendRemindersThreadListExtension {
  static cssClassNamesForThreadListItem(thread: Thread): string {
    return reminderOf(thread)?.shouldNotify ? 'thread-list-reminder-item' : '';
  }

  static cssClassNamesForThreadListIcon(thread: Thread): string {
    const reminder = reminderOf(thread);
    if (reminder?.shouldNotify) return 'thread-icon-reminder-triggered';
    return reminder?.expiration ? 'thread-icon-reminder-pending' : '';
  }
}
