import { ComposerExtension, Tracking, type DraftForSending, type Message } from 'quenby-exports';
import { openTrackingOf } from './open-tracking-metadata';

const { OPEN_TRACKING_ID } = Tracking;

/** Puts a picture into each recipient's copy. The hosted service counts how often it is fetched. */
export class OpenTrackingComposerExtension extends ComposerExtension {
  static override needsPerRecipientBodies = (draft: Message): boolean =>
    !draft.plaintext &&
    openTrackingOf(draft) !== null &&
    Tracking.trackingAvailable(OPEN_TRACKING_ID);

  static override applyTransformsForSending({
    draft,
    draftBodyRootNode,
    recipient,
  }: DraftForSending): void {
    if (!draftBodyRootNode || !this.needsPerRecipientBodies(draft)) return;
    const metadata = openTrackingOf(draft)!;
    // All copies have the same one: the message keeps only the last.
    const token = metadata.tracking_token ?? Tracking.newTrackingToken();

    const picture = draftBodyRootNode.ownerDocument.createElement('img');
    picture.alt = '';
    picture.src = `${Tracking.trackingOrigin()}/o/${token}.png${Tracking.recipientQuery(recipient)}`;
    const quote = draftBodyRootNode.querySelector('.gmail_quote, blockquote');
    // Mail programs hide what is quoted, and fetch nothing for it.
    if (quote) quote.before(picture);
    else draftBodyRootNode.append(picture);

    draft.directlyAttachMetadata(OPEN_TRACKING_ID, {
      ...metadata,
      tracking_token: token,
      uid: draft.headerMessageId,
    });
  }
}
