import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Todo } from '../models/todo';
import { tellOfRefusal } from './refusal';
import { Task, type TaskError } from './task';

export { buildTodoICS } from './todo-ics';

const attributes = {
  ...Task.attributes,
  todo: Attributes.Obj<Todo>({ modelKey: 'todo', itemClass: Todo }),
  /** The list that holds it. */
  calendarId: Attributes.String({ modelKey: 'calendarId' }),
};

export interface SyncbackTodoTask extends MembersOf<typeof attributes> {}

/** Saves a to-do, which carries its iCalendar text. */
export class SyncbackTodoTask extends Task {
  static override attributes = attributes;

  override label(): string {
    return localized('Saving task...');
  }

  override onError(error: TaskError): void {
    tellOfRefusal(localized('The task could not be saved'), error);
  }
}
