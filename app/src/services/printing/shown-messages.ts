import { remoteContentBlockedPolicy } from '../remote-content-policy';
import { MESSAGE_FRAMES, type PrintedMessages } from './laid-out-messages';

export { printInPage } from './print-in-page';

/** What the message frames of this window show now. */
export function shownMessages(): PrintedMessages {
  const frames = [...document.querySelectorAll<HTMLIFrameElement>(MESSAGE_FRAMES)];
  const blocked = remoteContentBlockedPolicy();
  return Object.fromEntries(
    frames.flatMap(({ contentDocument, dataset }) => {
      if (!contentDocument) return [];
      const rule = contentDocument.querySelector<HTMLMetaElement>('meta[http-equiv]');
      const isBlocked = rule?.content === blocked;
      const html = contentDocument.documentElement.innerHTML;
      return [[dataset.messageId!, { html, ...(isBlocked && { policy: blocked }) }]];
    }),
  );
}
