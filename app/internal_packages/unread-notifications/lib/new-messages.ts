import { DatabaseStore, type Message } from 'quenby-exports';

type Change = Parameters<Parameters<typeof DatabaseStore.listen>[0]>[0];

/** Mail that another program reads at once, or a mail rule files away, needs no notification. */
const WAIT_FOR_CHANGES_DELAY = 400;
/** The rules begin once the text is here. */
const LONGEST_WAIT_FOR_TEXT = 3000;

/** The messages of a change that have just reached the mailbox, and not only this computer. */
export function arrivedMessages(change: Change): Message[] {
  if (change.type !== 'persist' || change.objectClass !== 'Message') return [];
  const arrived = new Set(
    change.objectsRawJSON.filter(json => json.headersSyncComplete === true).map(({ id }) => id),
  );
  return (change.objects as readonly Message[]).filter(({ id }) => arrived.has(id));
}

/** Whether the person should hear of it. What an account sends to itself is no news. */
export function isNews(message: Message, since: number): boolean {
  const { unread, date } = message;
  if (unread !== true || !date || date.getTime() < since) return false;
  return !message.isFromMe();
}

/**
 * Waits for the texts of what has arrived and then a moment more, and gives those that are still unread by then, as they
 * are then.
 */
export async function stillUnread(
  messages: readonly Message[],
  arrival: Change,
): Promise<Message[]> {
  const waiting = new Map(messages.map(message => [message.id, message]));
  const withoutText = new Set(waiting.keys());
  let noteTexts: () => void = () => undefined;
  const texts = new Promise<void>(resolve => (noteTexts = resolve));
  const follow = ({ type, objectClass, objects, objectsRawJSON }: Change) => {
    if (objectClass !== 'Message') return;
    for (const message of objects as readonly Message[]) {
      if (!waiting.has(message.id)) continue;
      if (type === 'unpersist' || !message.unread) waiting.delete(message.id);
      else waiting.set(message.id, message);
    }
    const read = new Set(objectsRawJSON.filter(json => json.fullSyncComplete).map(({ id }) => id));
    for (const id of withoutText) if (read.has(id) || !waiting.has(id)) withoutText.delete(id);
    if (withoutText.size === 0) noteTexts();
  };
  const unlisten = DatabaseStore.listen(follow);
  follow(arrival);
  await Promise.race([texts, new Promise(resolve => setTimeout(resolve, LONGEST_WAIT_FOR_TEXT))]);
  await new Promise(resolve => setTimeout(resolve, WAIT_FOR_CHANGES_DELAY));
  unlisten();
  return [...waiting.values()];
}
