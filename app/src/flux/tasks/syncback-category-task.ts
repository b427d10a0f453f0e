import { localized } from '../../intl';
import { imapUtf7 } from '../../utils/imap-utf7';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import type { Category } from '../models/category';
import { tellOfRefusal } from './refusal';
import { Task, type TaskError } from './task';

const attributes = {
  ...Task.attributes,
  path: Attributes.String({ modelKey: 'path' }),
  /** Of the folder or label to be renamed; absent for a new one. */
  existingPath: Attributes.String({ modelKey: 'existingPath' }),
  /** Written by the sync engine when the server has agreed. */
  created: Attributes.Obj<Category | null | undefined>({ modelKey: 'created' }),
};

export interface SyncbackCategoryTask extends MembersOf<typeof attributes> {}

/** Makes or renames a folder or label. It has failed when `created` is empty at the end. */
export class SyncbackCategoryTask extends Task {
  static override attributes = attributes;

  static forCreating({ name, accountId }: { readonly name: string; readonly accountId: string }) {
    return new SyncbackCategoryTask({ path: imapUtf7.encode(`${name}`), accountId });
  }

  /** @param path as the category has it; the new name is as the person has written it */
  static forRenaming({
    path,
    accountId,
    newName,
  }: {
    readonly path: string;
    readonly accountId: string;
    readonly newName: string;
  }) {
    const newPath = imapUtf7.encode(newName);
    return new SyncbackCategoryTask({ existingPath: path, path: newPath, accountId });
  }

  override label(): string {
    return this.existingPath
      ? localized('Renaming %@', imapUtf7.decode(this.existingPath))
      : localized('Creating %@', imapUtf7.decode(this.path));
  }

  override onError(error: TaskError): void {
    // The menu that makes a folder for some mail waits for it, and tells the person itself.
    if (this.source === 'Category Picker: New Category') return;
    const title = this.existingPath
      ? localized('The folder could not be renamed')
      : localized('Could not create folder.');
    tellOfRefusal(title, error);
  }
}
