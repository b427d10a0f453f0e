import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { ChangeMailTask } from './change-mail-task';

const attributes = {
  ...ChangeMailTask.attributes,
  unread: Attributes.Boolean({ modelKey: 'unread' }),
};

export interface ChangeUnreadTask extends MembersOf<typeof attributes> {}

/** Marks conversations or messages as read or unread. */
export class ChangeUnreadTask extends ChangeMailTask {
  static override attributes = attributes;

  override label(): string {
    return this.unread ? localized('Marking as unread') : localized('Marking as read');
  }

  override description(): string {
    if (this.isUndo) return localized('Undoing changes');
    const count = this.threadIds.length;
    if (this.unread) {
      return count > 1
        ? localized('Marked %@ threads as unread', count)
        : localized('Marked as unread');
    }
    return count > 1 ? localized('Marked %@ threads as read', count) : localized('Marked as read');
  }

  override createUndoTask(): this {
    const task = super.createUndoTask();
    task.unread = !this.unread;
    return task;
  }
}
