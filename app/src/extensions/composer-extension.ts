import type { Contact } from '../flux/models/contact';
import type { Message } from '../flux/models/message';

/** One way to send a draft, offered beside the plain one. */
export interface SendAction {
  readonly title: string;
  /** A picture that tells it from the plain one. */
  readonly iconUrl?: string;
  /** For all drafts when this is missing. */
  isAvailableForDraft?(offered: { draft: Message }): boolean;
  /** Gets the draft as it was saved last. */
  performSendAction(sent: { draft: Message }): void | Promise<void>;
}

export interface DraftForSending {
  readonly draft: Message;
  /** The body as a document to be changed; absent for a draft in plain text. */
  readonly draftBodyRootNode?: Element;
  /** Set when each recipient gets a body of their own. */
  readonly recipient?: Contact;
}

/** Changes what the composer does. An extension overrides the hooks that it needs. */
export class ComposerExtension {
  static sendActions(): SendAction[] {
    return [];
  }

  /** Asked about before the draft is sent: texts for the person. */
  static warningsForSending(_checked: { draft: Message }): string[] {
    return [];
  }

  /** May change a new draft before anybody sees it. */
  static prepareNewDraft(_created: { draft: Message }): void {}

  /** Changes the tree below the root node, or the draft's body when it is plain text. */
  static applyTransformsForSending(_sent: DraftForSending): void {}

  /** Whether `applyTransformsForSending` makes something else for each recipient. */
  declare static needsPerRecipientBodies?: (draft: Message) => boolean;

  declare static onSendSuccess?: (draft: Message) => void;
}
