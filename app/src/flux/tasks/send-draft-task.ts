import { localized } from '../../intl';
import * as ExtensionRegistry from '../../registries/extension-registry';
import { SoundRegistry } from '../../registries/sound-registry';
import { Actions } from '../actions';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Message } from '../models/message';
import { AccountStore } from '../stores/account-store';
import { deliveryFailure } from './delivery-failure';
import { applyExtensionTransforms } from './outgoing-body';
import { Task, type TaskError } from './task';

export { applyExtensionTransforms } from './outgoing-body';

const attributes = {
  ...Task.attributes,
  /** As it was when the person sent it, with the body that goes out. */
  draft: Attributes.Obj<Message>({ modelKey: 'draft', itemClass: Message }),
  headerMessageId: Attributes.String({ modelKey: 'headerMessageId' }),
  /** By address, and under "self" the body of the sender's own copy. */
  perRecipientBodies: Attributes.Obj<Readonly<Record<string, string>> | undefined>({
    modelKey: 'perRecipientBodies',
  }),
  /** Sent by a feature and not by the person: neither shown nor heard. */
  silent: Attributes.Boolean({ modelKey: 'silent' }),
};

/** The plain-text editor puts one into each soft line break. */
const ZERO_WIDTH_SPACES = /\u200b/g;

export interface SendDraftTask extends MembersOf<typeof attributes> {}

/** Sends a draft. */
export class SendDraftTask extends Task {
  static override attributes = attributes;

  /** The task that sends the draft as it is now. Later changes do not reach it. */
  static forSending(original: Message, { silent }: { readonly silent?: boolean } = {}) {
    const draft = original.clone();
    const needsBodies = ExtensionRegistry.Composer.extensions().some(extension =>
      extension.needsPerRecipientBodies?.(draft),
    );
    if (draft.plaintext) draft.body = draft.body?.replace(ZERO_WIDTH_SPACES, '');
    if (!needsBodies) {
      draft.body = applyExtensionTransforms(draft);
      return new SendDraftTask({ draft, silent });
    }
    const perRecipientBodies: Record<string, string> = { self: draft.body ?? '' };
    for (const recipient of draft.participants({ includeFrom: false, includeBcc: true })) {
      perRecipientBodies[recipient.email] = applyExtensionTransforms(draft, recipient);
    }
    return new SendDraftTask({ draft, silent, perRecipientBodies });
  }

  override get accountId(): string {
    return this.draft?.accountId;
  }

  override set accountId(_ignored: string) {}

  get headerMessageId(): string {
    return this.draft?.headerMessageId;
  }

  set headerMessageId(_ignored: string) {}

  override label(): string | null {
    return this.silent ? null : localized('Sending message');
  }

  override willBeQueued(): void {
    const { draft } = this;
    const [sender] = draft.from;
    if (!sender?.email) throw new Error('SendDraftTask - you must populate `from` before sending.');
    const account = AccountStore.accountForSender(sender, draft.accountId);
    if (!account) {
      throw new Error('SendDraftTask - you can only send drafts from a configured account.');
    }
    if (account.id !== draft.accountId) {
      throw new Error(
        localized(
          "The from address has changed since you started sending this draft. Double-check the draft and click 'Send' again.",
        ),
      );
    }
  }

  override onSuccess(): void {
    const { draft, headerMessageId, accountId, silent } = this;
    Actions.draftDeliverySucceeded({ headerMessageId, accountId });
    if (!silent && AppEnv.config.get('core.sending.sounds')) void SoundRegistry.playSound('send');
    for (const extension of ExtensionRegistry.Composer.extensions()) {
      extension.onSendSuccess?.(draft);
    }
  }

  override onError(error: TaskError): void {
    const { threadId, headerMessageId } = this.draft;
    Actions.draftDeliveryFailed({ threadId, headerMessageId, ...deliveryFailure(error) });
  }
}
