import { Actions, DatabaseStore, type Message } from 'quenby-exports';

type Change = Parameters<Parameters<typeof DatabaseStore.listen>[0]>[0];

/** Mail that another program reads at once, or a mail rule files away, needs no notification. */
const WAIT_FOR_CHANGES_DELAY = 400;
/** They begin once the text is here, and the first of them may have to load what reads expressions. */
const LONGEST_WAIT_FOR_RULES = 5000;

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
 * Waits until the mail rules have seen what has arrived, and then a moment more. Gives those that are still unread by
 * then, as they are then.
 */
export async function stillUnread(messages: readonly Message[]): Promise<Message[]> {
  const waiting = new Map(messages.map(message => [message.id, message]));
  const unsorted = new Set(waiting.keys());
  let tellOfEnd: () => void = () => undefined;
  const end = new Promise<void>(resolve => (tellOfEnd = resolve));
  const settle = (id: string) => {
    unsorted.delete(id);
    if (unsorted.size === 0) tellOfEnd();
  };
  const unlisten = [
    Actions.mailRulesHaveRun.listen(sorted => sorted.forEach(({ id }) => settle(id))),
    DatabaseStore.listen(({ type, objectClass, objects }: Change) => {
      if (objectClass !== 'Message') return;
      for (const message of objects as readonly Message[]) {
        if (!waiting.has(message.id)) continue;
        waiting.set(message.id, message);
        if (type !== 'unpersist' && message.unread) continue;
        waiting.delete(message.id);
        settle(message.id);
      }
    }),
  ];
  await Promise.race([end, new Promise(resolve => setTimeout(resolve, LONGEST_WAIT_FOR_RULES))]);
  await new Promise(resolve => setTimeout(resolve, WAIT_FOR_CHANGES_DELAY));
  for (const stop of unlisten) stop();
  return [...waiting.values()];
}
