import {
  ComposerExtension,
  RegExpUtils,
  Tracking,
  type DraftForSending,
  type Message,
} from 'quenby-exports';
import { linkTrackingOf, type TrackedLink } from './link-tracking-metadata';

const { LINK_TRACKING_ID } = Tracking;

/** What the sender has not written. The editor keeps no classes, only the elements. */
const QUOTE = '.gmail_quote, blockquote';

/** Leads the links of each recipient's copy past the hosted service, which counts. */
export class LinkTrackingComposerExtension extends ComposerExtension {
  static override needsPerRecipientBodies = (draft: Message): boolean =>
    !draft.plaintext &&
    linkTrackingOf(draft) !== null &&
    Tracking.trackingAvailable(LINK_TRACKING_ID);

  static override applyTransformsForSending({
    draft,
    draftBodyRootNode,
    recipient,
  }: DraftForSending): void {
    if (!draftBodyRootNode || !this.needsPerRecipientBodies(draft)) return;
    const metadata = linkTrackingOf(draft)!;
    // All copies have the same one: the message keeps only the last.
    const token = metadata.tracking_token ?? Tracking.newTrackingToken();

    const links: TrackedLink[] = [];
    for (const element of draftBodyRootNode.querySelectorAll('[href]')) {
      const url = element.getAttribute('href')!;
      if (!isWebAddress(url) || element.closest(QUOTE)) continue;
      const redirect_url = `${Tracking.trackingOrigin()}/link/${token}/${links.length}`;
      links.push({ url, click_count: 0, click_data: [], redirect_url });
      element.setAttribute('href', redirect_url + Tracking.recipientQuery(recipient));
    }
    draft.directlyAttachMetadata(LINK_TRACKING_ID, {
      ...metadata,
      tracking_token: token,
      uid: draft.headerMessageId,
      links,
    });
  }
}

function isWebAddress(url: string): boolean {
  return /^https?:\/\//i.test(url) && RegExpUtils.urlRegex({ matchShortNames: true }).test(url);
}
