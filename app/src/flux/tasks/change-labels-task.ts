import { getCurrentLocale, localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Label } from '../models/label';
import { ChangeMailTask } from './change-mail-task';

const attributes = {
  ...ChangeMailTask.attributes,
  labelsToAdd: Attributes.Collection({ modelKey: 'labelsToAdd', itemClass: Label }),
  labelsToRemove: Attributes.Collection({ modelKey: 'labelsToRemove', itemClass: Label }),
};

export interface ChangeLabelsTask extends MembersOf<typeof attributes> {}

/** Adds and removes labels of conversations. */
export class ChangeLabelsTask extends ChangeMailTask {
  static override attributes = attributes;

  override label(): string {
    return localized('Applying labels');
  }

  override description(): string {
    const { taskDescription, labelsToAdd, labelsToRemove } = this;
    if (taskDescription) return taskDescription;
    const [added] = labelsToAdd;
    const [removed] = labelsToRemove;
    const isInbox = ({ role }: Label) => role === 'inbox';

    if (added?.role === 'spam') return this.counted(localized('Marked %@ as Spam'));
    if (removed?.role === 'spam') return this.counted(localized('Unmarked %@ as Spam'));
    if (added?.role === 'trash') return this.counted(localized('Trashed %@'));
    if (removed?.role === 'trash') return this.counted(localized('Removed %@ from Trash'));
    if (!added && labelsToRemove.some(isInbox)) return this.counted(localized('Archived %@'));
    if (!removed && labelsToAdd.some(isInbox)) return this.counted(localized('Unarchived %@'));

    const count = this.threadIds.length;
    if (added && labelsToAdd.length === 1 && !removed) {
      return count > 1
        ? localized('Added %@ to %@ threads', added.displayName, count)
        : localized('Added %@', added.displayName);
    }
    if (removed && labelsToRemove.length === 1 && !added) {
      return count > 1
        ? localized('Removed %@ from %@ threads', removed.displayName, count)
        : localized('Removed %@', removed.displayName);
    }
    return count > 1
      ? localized('Changed labels on %@ threads', count)
      : localized('Changed labels');
  }

  override willBeQueued(): void {
    const { messageIds, labelsToAdd, labelsToRemove } = this;
    if (messageIds.length > 0) {
      throw new Error('ChangeLabelsTask: Changing individual message labels is unsupported');
    }
    if (!labelsToAdd) {
      throw new Error('Assertion Failure: ChangeLabelsTask requires labelsToAdd');
    }
    if (!labelsToRemove) {
      throw new Error('Assertion Failure: ChangeLabelsTask requires labelsToRemove');
    }
    const other = [...labelsToAdd, ...labelsToRemove].find(label => !(label instanceof Label));
    if (other) {
      throw new Error(
        `Assertion Failure: ChangeLabelsTask received a non-label: ${JSON.stringify(other)}`,
      );
    }
  }

  override createUndoTask(): this {
    const task = super.createUndoTask();
    task.labelsToAdd = this.labelsToRemove;
    task.labelsToRemove = this.labelsToAdd;
    return task;
  }

  /** "Archived %@" says "Archived 3 threads", or just "Archived". */
  private counted(text: string): string {
    const count = this.threadIds.length;
    if (count > 1) return text.replace('%@', () => `${count} ${localized('threads')}`);
    const alone = text.replace('%@ ', '').replace(' %@', '');
    return alone.charAt(0).toLocaleUpperCase(getCurrentLocale() ?? undefined) + alone.slice(1);
  }
}
