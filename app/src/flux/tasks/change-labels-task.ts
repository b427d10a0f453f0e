/*
 * Changes the labels of whole conversations, given as one list to add and one to remove. The base
 * class fills in the ids and makes the copy for an undo, in which this class swaps the two lists.
 * The text shown to the person is the task's own description if it has one, then the name of a
 * well-known move, then the label's name, and last a general phrase.
 */
import { localized } from '../../intl';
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
    const count = this.threadIds.length;
    const move = this.describeMove();
    if (move) return move;
    // Names the label only if it is the whole change. Adding two labels, or adding one while
    // removing another, ends in the general phrase below.
    if (added && labelsToAdd.length === 1 && !removed) {
      return count > 1
        ? localized('Added %@ to %@ threads', added.shownName, count)
        : localized('Added %@', added.shownName);
    }
    if (removed && labelsToRemove.length === 1 && !added) {
      return count > 1
        ? localized('Removed %@ from %@ threads', removed.shownName, count)
        : localized('Removed %@', removed.shownName);
    }
    return count > 1
      ? localized('Changed labels on %@ threads', count)
      : localized('Changed labels');
  }

  /**
   * Both lists must be there, but either may be empty, and so may both.
   */
  override willBeQueued(): void {
    const { messageIds, labelsToAdd, labelsToRemove } = this;
    // The base constructor fills `messageIds` from `messages`, so a task built with message models
    // is refused here too.
    if (messageIds.length > 0) {
      throw new Error('ChangeLabelsTask: Changing individual message labels is unsupported');
    }
    if (!labelsToAdd) {
      throw new Error('Assertion Failure: ChangeLabelsTask requires labelsToAdd');
    }
    if (!labelsToRemove) {
      throw new Error('Assertion Failure: ChangeLabelsTask requires labelsToRemove');
    }
    // A `Folder` has much the same shape as a label, so only the class tells them apart.
    const other = [...labelsToAdd, ...labelsToRemove].find(label => !(label instanceof Label));
    if (other) {
      throw new Error(
        `Assertion Failure: ChangeLabelsTask received a non-label: ${JSON.stringify(other)}`,
      );
    }
  }

  /**
   * The base method throws if this task is an undo already, so the lists are swapped once at most.
   */
  override createUndoTask(): this {
    const task = super.createUndoTask();
    task.labelsToAdd = this.labelsToRemove;
    task.labelsToRemove = this.labelsToAdd;
    return task;
  }

  /** Of conversations that went to a well-known place, or came from there. */
  private describeMove(): string | null {
    const { labelsToAdd, labelsToRemove } = this;
    // Only the first label of each list is compared with spam and trash. Adding Work and then Spam
    // is not described as spam, but as "Changed labels".
    const [added] = labelsToAdd;
    const [removed] = labelsToRemove;
    const count = this.threadIds.length;
    // Zero conversations also get the wording for one.
    const isOne = count <= 1;
    const isInbox = ({ role }: Label) => role === 'inbox';

    // The order decides when several cases fit: adding spam while removing trash reads "Marked as
    // Spam".
    if (added?.role === 'spam') {
      return isOne ? localized('Marked as Spam') : localized('Marked %@ threads as Spam', count);
    }
    if (removed?.role === 'spam') {
      return isOne
        ? localized('Unmarked as Spam')
        : localized('Unmarked %@ threads as Spam', count);
    }
    if (added?.role === 'trash') {
      return isOne ? localized('Trashed') : localized('Trashed %@ threads', count);
    }
    if (removed?.role === 'trash') {
      return isOne
        ? localized('Removed from Trash')
        : localized('Removed %@ threads from Trash', count);
    }
    // Here the inbox may stand anywhere in the list, so removing Work and the inbox from 4
    // conversations gives "Archived 4 threads". If a label is added as well, it doesn't count as
    // archiving.
    if (!added && labelsToRemove.some(isInbox)) {
      return isOne ? localized('Archived') : localized('Archived %@ threads', count);
    }
    if (!removed && labelsToAdd.some(isInbox)) {
      return isOne ? localized('Unarchived') : localized('Unarchived %@ threads', count);
    }
    return null;
  }
}
