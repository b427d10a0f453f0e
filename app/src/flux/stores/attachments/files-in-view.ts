import { Actions } from '../../actions';
import type { File } from '../../models/file';
import type { Message } from '../../models/message';

/** An open conversation is read anew whenever something in it changes, as with each save of a draft. */
const BEFORE_ASKING_AGAIN_MS = 30_000;

/** By id: messages that are about to be asked for, in one go. */
const inView = new Map<string, Pick<Message, 'id' | 'accountId'>>();
let lastAsked = { ids: '', at: -Infinity };

/**
 * Somebody looks at the message of this file. Its pictures show, and its files can be dragged out, only once they are
 * on this computer, and newer mail may have more of them than the line can bring soon.
 */
export function fetchFilesInView({ accountId, messageId }: File): void {
  if (!messageId) return;
  if (inView.size === 0) queueMicrotask(ask);
  inView.set(messageId, { id: messageId, accountId });
}

/** Whoever comes back to a conversation wants its files before those of the one that they have seen meanwhile. */
function ask(): void {
  const messages = [...inView.values()];
  inView.clear();
  const ids = messages.map(({ id }) => id).join();
  const now = performance.now();
  if (ids === lastAsked.ids && now - lastAsked.at < BEFORE_ASKING_AGAIN_MS) return;
  lastAsked = { ids, at: now };
  Actions.fetchFilesOf(messages);
}
