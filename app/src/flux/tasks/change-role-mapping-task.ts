import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Task } from './task';

const attributes = {
  ...Task.attributes,
  path: Attributes.String({ modelKey: 'path' }),
  role: Attributes.String({ modelKey: 'role' }),
};

export interface ChangeRoleMappingTask extends MembersOf<typeof attributes> {}

/** Makes a folder the account's folder for sent mail, for the trash and so on. */
export class ChangeRoleMappingTask extends Task {
  static override attributes = attributes;

  override label(): string {
    return localized('Changing folder mapping...');
  }
}
