import { FocusedContentStore, type Message } from 'quenby-exports';
import { ThreadExpansion } from './thread-expansion';
import { isMessageRow, type ThreadListItem } from './thread-list-item';

/** By conversation, as the list that was drawn last has them. */
let messagesInList: ReadonlyMap<string, readonly Message[]> = new Map();
let isFollowing = false;
/** The conversations that were opened and got their highlighted row by having the focus. */
let openedId: string | null = null;
let highlightedId: string | null = null;

/** From now on, the conversation that has the focus shows its messages in the list. */
export function followFocus(items: readonly ThreadListItem[]): void {
  messagesInList = new Map(
    items.filter(item => !isMessageRow(item)).map(item => [item.id, item.__messages]),
  );
  if (isFollowing) return;
  isFollowing = true;
  FocusedContentStore.listen(showFocusedConversation);
}

/** For a conversation that gets the focus because the person wants to read this message in it. */
export function highlightMessage({ id, threadId }: Message): void {
  highlightedId = threadId;
  ThreadExpansion.selectMessage(id);
}

/** It is told whenever the conversation changes. What the person has chosen since then stays. */
function showFocusedConversation() {
  const threadId = FocusedContentStore.focusedId('thread') ?? null;
  const messages = (threadId && messagesInList.get(threadId)) || [];
  const toOpen = messages.length > 1 ? threadId : null;
  if (toOpen !== openedId) ThreadExpansion.autoExpandForFocus(toOpen);
  openedId = toOpen;
  if (threadId === highlightedId) return;
  const newest = newestOf(messages);
  // The one that was read last stays highlighted beside an empty reading pane.
  if (threadId) ThreadExpansion.selectMessage(newest?.id ?? null);
  // The list may not know the messages of a new conversation yet.
  highlightedId = newest ? threadId : null;
}

/** The first of several that are equally new. */
function newestOf(messages: readonly Message[]): Message | undefined {
  const timeOf = ({ date }: Message) => Number(date ?? 0);
  return messages.toSorted((one, other) => timeOf(other) - timeOf(one))[0];
}
