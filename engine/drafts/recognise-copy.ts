import type { Engine } from '../engine';
import type { MessageHeaders } from '../message';
import { draftNamed } from './draft-row';

/** What a message in the drafts folder is to us. */
export type RecognisedCopy =
  | { readonly is: 'unknown' }
  /** Sent or deleted here; the server will let go of it soon. */
  | { readonly is: 'removed' }
  | { readonly is: 'known'; readonly messageId: string }
  /** Another program has changed the draft. */
  | { readonly is: 'changed'; readonly messageId: string }
  /** A text of its own, beside the draft with the same Message-ID. */
  | { readonly is: 'apart'; readonly hMsgId: string };

/**
 * Other programs, and this one on another computer, save a changed draft as a new message with the
 * same Message-ID. The newest text counts, but what was written here and is not on the server yet
 * must not get lost over it: then both stay.
 */
export function recogniseCopy(
  { store, drafts, places }: Engine,
  folderId: string,
  uid: number,
  { hMsgId, digest }: Pick<MessageHeaders, 'hMsgId' | 'digest'>,
): RecognisedCopy {
  if (drafts.isRemoved(hMsgId, digest)) return { is: 'removed' };
  const draft = draftNamed(store, hMsgId);
  if (!draft) return { is: 'unknown' };
  const { id: messageId } = draft;
  const stored = drafts.get(hMsgId);
  if (digest === places.digestOf(messageId) || stored?.copies.includes(digest)) {
    return { is: 'known', messageId };
  }
  const isOlder = places
    .of(messageId)
    .some(place => place.folderId === folderId && place.uid > uid);
  if (stored || isOlder) return { is: 'apart', hMsgId: `${digest}.${hMsgId}` };
  return { is: 'changed', messageId };
}
