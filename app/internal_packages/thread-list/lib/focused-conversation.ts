import { FocusedContentStore, type Message } from 'quenby-exports';
import { ThreadExpansion } from './thread-expansion';
import { isMessageRow, type ThreadListItem } from './thread-list-item';

/** By conversation, as the list that was drawn last has them. */
let messagesInList: ReadonlyMap<string, readonly Message[]> = new Map();
let isFollowing = false;

/** From now on, the conversation that has the focus shows its messages in the list. */
export function followFocus(items: readonly ThreadListItem[]): void {
  messagesInList = new Map(
    items.filter(item => !isMessageRow(item)).map(item => [item.id, item.__messages]),
  );
  if (isFollowing) return;
  isFollowing = true;
  FocusedContentStore.listen(showFocusedConversation);
}

function showFocusedConversation() {
  const threadId = FocusedContentStore.focusedId('thread');
  if (!threadId) {
    ThreadExpansion.autoExpandForFocus(null);
    return;
  }
  const messages = messagesInList.get(threadId) ?? [];
  ThreadExpansion.autoExpandForFocus(messages.length > 1 ? threadId : null);
  ThreadExpansion.selectMessage(newestOf(messages)?.id ?? null);
}

/** The first of several that are equally new. */
function newestOf(messages: readonly Message[]): Message | undefined {
  const timeOf = ({ date }: Message) => Number(date ?? 0);
  return messages.toSorted((one, other) => timeOf(other) - timeOf(one))[0];
}
