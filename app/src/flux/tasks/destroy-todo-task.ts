import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Task } from './task';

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
}
