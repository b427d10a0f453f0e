import { Actions } from '../../actions';
import type { Message } from '../../models/message';
import { DatabaseStore } from '../database-store';
import { withBody } from './answered-message';

/** The engine may have ended since it was asked, and the next one knows nothing of it. */
const BEFORE_ASKING_AGAIN_MS = 30_000;

/** The message with its text, however long that takes. Null when it is gone, or no longer wanted. */
export async function whenTextIsHere(
  message: Message,
  isWanted: () => boolean,
): Promise<Message | null> {
  while (isWanted()) {
    const fetched = await whenFetched(message, BEFORE_ASKING_AGAIN_MS);
    if (fetched) return fetched;
    if (!(await withBody(message.id))) return null;
  }
  return null;
}

/**
 * Has the sync engine fetch the text of a message. Gives the message with it, or null when it is gone
 * or the wait is over.
 */
export function whenFetched(message: Message, longestWaitMs: number): Promise<Message | null> {
  return new Promise(resolve => {
    const end = (fetched: Message | null) => {
      stop();
      clearTimeout(timer);
      resolve(fetched);
    };
    const look = async () => {
      const found = await withBody(message.id);
      if (!found || typeof found.body === 'string') end(found);
    };
    const timer = setTimeout(() => end(null), longestWaitMs);
    const stop = DatabaseStore.listen(({ objectClass, objects }) => {
      if (objectClass === 'Message' && objects.some(({ id }) => id === message.id)) void look();
    });
    Actions.fetchBodies([message]);
    // It may have come since the caller looked.
    void look();
  });
}
