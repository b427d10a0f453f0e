import { FocusedPerspectiveStore, type Thread } from 'quenby-exports';

/** The time that a row shows: in sent mail it is that of the user's last message. */
export function shownDateOf(thread: Thread): Date | undefined {
  return FocusedPerspectiveStore.current().isSent()
    ? thread.lastMessageSentTimestamp
    : thread.lastMessageReceivedTimestamp;
}
