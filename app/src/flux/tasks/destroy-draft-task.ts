import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Message } from '../models/message';
import { savingBeside } from '../stores/drafts/saving-beside';
import { Task } from './task';

const attributes = {
  ...Task.attributes,
  messageIds: Attributes.Collection({ modelKey: 'messageIds' }),
  /** A person deletes them, and may want them back together with their files. */
  keepsFiles: Attributes.Boolean({ modelKey: 'keepsFiles' }),
  /** Only those in which nobody has written yet, and that no other device can have. */
  ifOnlyBegun: Attributes.Boolean({ modelKey: 'ifOnlyBegun' }),
  /** What was deleted. Only in a task that is there to be undone: no sync engine needs it. */
  draft: Attributes.Obj<Message | undefined>({ modelKey: 'draft', itemClass: Message }),
};

export interface DestroyDraftTask extends MembersOf<typeof attributes> {}

/** Deletes drafts. */
export class DestroyDraftTask extends Task {
  static override attributes = attributes;

  override get canBeUndone(): boolean {
    return Boolean(this.draft);
  }

  /** Other devices may still be about to delete all that has the former Message-ID. */
  override createUndoTask(): Task {
    return savingBeside(this.draft!);
  }

  override label(): string {
    return localized('Deleting draft');
  }

  override description(): string {
    return localized('Draft deleted');
  }
}
