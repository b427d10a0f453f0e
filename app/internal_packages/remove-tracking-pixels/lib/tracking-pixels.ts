import { RegExpUtils, TrackingHosts, type Message } from 'quenby-exports';
import { TrackingBlacklist } from './tracking-blacklist';

/** @param isRejected is asked about each picture's address */
export function rejectImagesInBody(body: string, isRejected: (src: string) => boolean): string {
  return body.replace(RegExpUtils.imageTagRegex(), (tag, src: string) =>
    isRejected(src) ? '' : tag,
  );
}

/**
 * Whoever looks at mail that they have sent themselves, or quotes it, would count as its reader. So
 * the read receipts of the account go, and those of other services where the person has sent them.
 */
export function removeTrackingPixels(
  message: Pick<Message, 'body' | 'accountId' | 'isFromMe'>,
): void {
  const { body, accountId } = message;
  if (!body) return;
  const isFromMe = message.isFromMe();
  message.body = rejectImagesInBody(
    body,
    src =>
      (isFromMe && TrackingBlacklist.some(({ pattern }) => src.includes(pattern))) ||
      isOwnReceipt(src, accountId),
  );
}

function isOwnReceipt(src: string, accountId: string): boolean {
  if (src.includes(`me=${encodeURIComponent(accountId)}`)) return true;
  return (
    TrackingHosts.isTrackingHost(src) &&
    (src.includes(`/open/${accountId.toUpperCase()}`) || accountInToken(src) === accountId)
  );
}

function accountInToken(src: string): unknown {
  const [, token] = /\/o\/([\w-]+)\.png/.exec(src) ?? [];
  if (!token) return undefined;
  try {
    const text = atob(token.replaceAll('-', '+').replaceAll('_', '/'));
    return JSON.parse(text)?.accountId;
  } catch {
    return undefined; // not one of ours
  }
}
