import { Actions } from '../../actions';
import type { Message } from '../../models/message';
import { DatabaseStore } from '../database-store';
import { withBody } from './answered-message';

/** Has the sync engine fetch the text of a message. Gives the message with it, or null after the wait. */
export function whenFetched(message: Message, longestWaitMs: number): Promise<Message | null> {
  return new Promise(resolve => {
    const end = (fetched: Message | null) => {
      stop();
      clearTimeout(timer);
      resolve(fetched);
    };
    const look = async () => {
      const found = await withBody(message.id);
      if (typeof found?.body === 'string') end(found);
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
