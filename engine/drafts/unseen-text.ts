import type { Engine } from '../engine';
import type { LocalMail } from '../local-mail';
import type { Place } from '../mail/places';
import type { MessageJSON } from '../model-json';

/**
 * Stands among the digests of a draft's copies when the one on the server is not to go: it says what this
 * computer has never had. It becomes a draft of its own.
 */
export const UNSEEN = 'unseen';

/**
 * Stands there alone when no copy is to be taken for one of ours by its headers. Without any digest, all that the server
 * has under the draft's Message-ID would go when that is sent.
 */
export const NONE_OF_OURS = 'none';

/**
 * Digests of the copies on the server in whose place comes what is saved of a draft now. Another computer
 * may have written on, and its text may not have been fetched yet: then this cannot have been made of it.
 */
export function replacedCopies(
  { drafts, places, store }: LocalMail,
  draftId: string,
  headerMessageId: string,
): readonly string[] {
  const isUnseen = places.of(draftId).length > 0 && store.body(draftId) === undefined;
  const wasUnseen = drafts.get(headerMessageId)?.copies.includes(UNSEEN);
  return [isUnseen || wasUnseen ? UNSEEN : places.digestOf(draftId)];
}

/** Whether the draft was written on here while its text was on its way from the server. */
export function isWrittenSince(
  { drafts, places }: Engine,
  { id, draft, hMsgId }: MessageJSON,
  { folderId, uid }: Place,
): boolean {
  if (!draft) return false;
  return drafts.get(hMsgId) !== undefined || places.at(folderId, uid)?.messageId !== id;
}
