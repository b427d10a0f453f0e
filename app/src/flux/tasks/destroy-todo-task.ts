import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { tellOfRefusal } from './refusal';
import { Task, type TaskError } from './task';

const attributes = {
  ...Task.attributes,
  todoIds: Attributes.Collection({ modelKey: 'todoIds' }),
};

export interface DestroyTodoTask extends MembersOf<typeof attributes> {}

/** Deletes to-dos. */
export class DestroyTodoTask extends Task {
  static override attributes = attributes;

  override label(): string {
    return localized('Deleting task...');
  }

  override onError(error: TaskError): void {
    tellOfRefusal(localized('The task could not be deleted'), error);
  }
}
