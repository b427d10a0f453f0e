import { localized } from '../../intl';
import { imapUtf7 } from '../../utils/imap-utf7';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Task, type TaskError } from './task';

const attributes = {
  ...Task.attributes,
  path: Attributes.String({ modelKey: 'path' }),
};

export interface DestroyCategoryTask extends MembersOf<typeof attributes> {}

/** Deletes a folder or label. */
export class DestroyCategoryTask extends Task {
  static override attributes = attributes;

  override label(): string {
    return localized('Deleting %@', imapUtf7.decode(this.path));
  }

  override onError({ key }: TaskError): void {
    const name = imapUtf7.decode(this.path);
    void AppEnv.showErrorDialog({
      title: localized('Could not delete folder'),
      message:
        key === 'new-mail'
          ? localized('"%@" was not deleted, because new mail has just come into it.', name)
          : localized(
              'The mail server was unable to delete "%@". Please try again in a moment.',
              name,
            ),
    });
  }
}
