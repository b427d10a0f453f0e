import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Message } from '../models/message';
import type { ModelJSON } from '../models/utils/model-json';
import { Task, type TaskError } from './task';

const attributes = {
  ...Task.attributes,
  headerMessageId: Attributes.String({ modelKey: 'headerMessageId' }),
  draft: Attributes.Obj<Message>({ modelKey: 'draft', itemClass: Message }),
  /**
   * Digests of the texts in whose place this one comes. Any other was written elsewhere meanwhile, and stays as a
   * draft of its own. Without them the save replaces whatever there is.
   */
  knownTexts: Attributes.Collection<string>({ modelKey: 'knownTexts' }),
};

export interface SyncbackDraftTask extends MembersOf<typeof attributes> {}

/** Saves a draft. */
export class SyncbackDraftTask extends Task {
  static override attributes = attributes;

  constructor(data: object = {}) {
    super(data);
    const { draft } = this;
    if (!draft || (data as ModelJSON).__cls) return;
    this.accountId = draft.accountId;
    this.headerMessageId = draft.headerMessageId;
  }

  override onError({ key }: TaskError): void {
    if (key !== 'no-drafts-folder') return;
    void AppEnv.showErrorDialog({
      title: localized('Drafts folder not found'),
      message: localized(
        "Quenby can't find your Drafts folder. To create and send mail, visit Preferences > Folders and choose a Drafts folder.",
      ),
    });
  }
}
