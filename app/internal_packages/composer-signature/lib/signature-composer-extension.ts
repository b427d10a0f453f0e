import { ComposerExtension, SignatureStore, type Message } from 'quenby-exports';
import { applySignature } from './signature-text';

/** Signs each new draft as the person does at the address that it is written from. */
export class SignatureComposerExtension extends ComposerExtension {
  static override prepareNewDraft({ draft }: { draft: Message }): void {
    const sender = draft.from[0];
    if (draft.plaintext || !sender) return;
    const signature = SignatureStore.signatureForEmail(sender.email);
    if (signature) draft.body = applySignature(draft.body ?? '', signature);
  }
}
