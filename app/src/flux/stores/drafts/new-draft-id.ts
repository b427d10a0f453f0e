import { isBrowser } from '../../../platform/current-platform';
import type { Message } from '../../models/message';

/** Under this id a browser shows a new draft until the hosted service has given it one. */
export const browserDraftId = (headerMessageId: string) => `draft-${headerMessageId}`;

/** None on the desktop, where the first save gives a draft its id. */
export function newDraftId(headerMessageId: string): string | undefined {
  return isBrowser() ? browserDraftId(headerMessageId) : undefined;
}

/**
 * The service names a draft anew first, and takes the browser's own back a moment later. Shown twice
 * meanwhile, it would have two composers, and the one that goes may be the one with the caret.
 */
export function withoutReplacedDrafts(messages: readonly Message[]): readonly Message[] {
  const isReplaced = ({ id, headerMessageId }: Message) =>
    id === browserDraftId(headerMessageId) &&
    messages.some(other => other.headerMessageId === headerMessageId && other.id !== id);
  return messages.filter(message => !isReplaced(message));
}
