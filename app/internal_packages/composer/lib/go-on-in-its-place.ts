import { DraftStore, MessageStore, TypedAhead, isOfColleague } from 'quenby-exports';
import type { DraftProps } from './draft-props';

/**
 * For whoever writes in a conversation's composer that goes because another device has deleted the draft or written
 * it anew: the next letters would be shortcuts, which archive the conversation or answer everybody. What was not
 * saved comes back at once, and else the person goes on in the draft that has taken its place.
 */
export function goOnInItsPlace({ draft, session }: DraftProps): void {
  const { headerMessageId, threadId } = draft;
  if (session.isDestroyed || DraftStore.isSendingDraft(headerMessageId)) return;
  if (threadId !== MessageStore.threadId()) return;
  const messages = MessageStore.items();
  const drafts = messages
    .filter(message => message.draft && !isOfColleague(message, messages))
    .map(message => message.headerMessageId);
  // Only folded, or on its way to another window.
  if (drafts.includes(headerMessageId)) return;
  const { changes } = session;
  const isComingBack = changes.isDirty() || changes.isSaving();
  const next = isComingBack ? headerMessageId : drafts.length === 1 ? drafts[0] : undefined;
  if (next) queueMicrotask(() => TypedAhead.begin().giveTo(next, 'this window'));
}
