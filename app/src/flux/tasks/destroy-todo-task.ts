import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Todo } from '../models/todo';
import { tellOfRefusal } from './refusal';
import { SyncbackTodoTask } from './syncback-todo-task';
import { Task, type TaskError } from './task';

const attributes = {
  ...Task.attributes,
  todoIds: Attributes.Collection({ modelKey: 'todoIds' }),
  /** The only one, as it was. Without it the deletion cannot be undone. */
  todo: Attributes.Obj<Todo | undefined>({ modelKey: 'todo', itemClass: Todo }),
};

export interface DestroyTodoTask extends MembersOf<typeof attributes> {}

/** Deletes to-dos. */
export class DestroyTodoTask extends Task {
  static override attributes = attributes;

  override label(): string {
    return localized('Deleting task...');
  }

  override get canBeUndone(): boolean {
    return Boolean(this.todo);
  }

  override description(): string | null {
    return this.todo ? localized('Delete task') : null;
  }

  /** The to-do comes back under its old id, which follows from its UID. */
  override createUndoTask(): Task {
    if (!this.todo) throw new Error('DestroyTodoTask: Only a single to-do can be brought back');
    const { accountId, calendarId, ics, icsuid, title, due, completed } = this.todo;
    const todo = new Todo({ accountId, calendarId, ics, icsuid, title, due, completed });
    return new SyncbackTodoTask({ accountId, calendarId, todo });
  }

  override onError(error: TaskError): void {
    tellOfRefusal(localized('The task could not be deleted'), error);
  }
}
