import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { ChangeMailTask } from './change-mail-task';

const attributes = {
  ...ChangeMailTask.attributes,
  starred: Attributes.Boolean({ modelKey: 'starred' }),
};

export interface ChangeStarredTask extends MembersOf<typeof attributes> {}

/** Stars conversations, or takes their stars away. */
export class ChangeStarredTask extends ChangeMailTask {
  static override attributes = attributes;

  override label(): string {
    return this.starred ? localized('Starring') : localized('Unstarring');
  }

  override description(): string {
    const count = this.threadIds.length;
    if (this.isUndo) return localized('Undoing changes');
    if (count > 1) {
      return this.starred
        ? localized('Starred %@ threads', count)
        : localized('Unstarred %@ threads', count);
    }
    return this.starred ? localized('Starred [conversation]') : localized('Unstarred');
  }

  override willBeQueued(): void {
    if (this.threadIds.length === 0) {
      throw new Error('ChangeStarredTask: You must provide a `threads` Array of models or IDs.');
    }
  }

  override createUndoTask(): this {
    const task = super.createUndoTask();
    task.starred = !this.starred;
    return task;
  }
}
