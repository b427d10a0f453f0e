import { Actions } from '../../actions';
import type { File } from '../../models/file';

/** An open conversation is read anew whenever something in it changes, as with each save of a draft. */
const BEFORE_ASKING_AGAIN_MS = 30_000;

/** When the files of a message were asked for. */
const askedAt = new Map<string, number>();

/**
 * Somebody looks at the message of this file. Its pictures show, and its files can be dragged out, only once they are
 * on this computer, and newer mail may have more of them than the line can bring soon.
 */
export function fetchFilesInView({ accountId, messageId }: File): void {
  if (!messageId) return;
  const now = performance.now();
  if (now - (askedAt.get(messageId) ?? -Infinity) < BEFORE_ASKING_AGAIN_MS) return;
  askedAt.set(messageId, now);
  Actions.fetchFilesOf([{ id: messageId, accountId }]);
}
