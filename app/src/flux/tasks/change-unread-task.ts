import { getCurrentLocale, localized } from '../../intl';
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
    const state = this.unread ? localized('Unread') : localized('Read');
    const word = state.toLocaleLowerCase(getCurrentLocale() ?? undefined);
    const count = this.threadIds.length;
    return count > 1
      ? localized('Marked %@ threads as %@', count, word)
      : localized('Marked as %@', word);
  }

  override createUndoTask(): this {
    const task = super.createUndoTask();
    task.unread = !this.unread;
    return task;
  }
}
