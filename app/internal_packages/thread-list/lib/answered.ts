import type { Message } from 'quenby-exports';

/** How the user has dealt with a conversation, when the last word in it is theirs. */
export function answerOf(messages: readonly Message[] = []): 'forwarded' | 'replied' | null {
  const sent = messages.filter(({ id, draft }) => id && !draft);
  const last = sent.at(-1);
  if (sent.length < 2 || !last?.isFromMe()) return null;
  return last.isForwarded() ? 'forwarded' : 'replied';
}
