import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Task } from './task';

const attributes = {
  ...Task.attributes,
  messageIds: Attributes.Collection({ modelKey: 'messageIds' }),
};

export interface DestroyDraftTask extends MembersOf<typeof attributes> {}

/** Deletes drafts. */
export class DestroyDraftTask extends Task {
  static override attributes = attributes;

  override label(): string {
    return localized('Deleting draft');
  }
}
