import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Folder } from '../models/folder';
import { tellOfRefusedTask } from './refusal';
import { Task, type TaskError } from './task';

const attributes = {
  ...Task.attributes,
  folder: Attributes.Obj<Folder | undefined>({ modelKey: 'folder', itemClass: Folder }),
};

export interface ExpungeAllInFolderTask extends MembersOf<typeof attributes> {}

/** Deletes all that lies in a folder, for good. */
export class ExpungeAllInFolderTask extends Task {
  static override attributes = attributes;

  override label(): string {
    return localized('Deleting all messages in %@', this.folder?.shownName ?? 'unknown');
  }

  override onError(error: TaskError): void {
    tellOfRefusedTask(this, error);
  }
}
