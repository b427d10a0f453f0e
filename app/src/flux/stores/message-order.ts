import type { Message } from '../models/message';

/** By date as before, but drafts directly below the message that they answer. */
export function withRepliesBelowTheirMessages(messages: readonly Message[]): Message[] {
  const isReply = ({ draft, replyToHeaderMessageId }: Message) => draft && replyToHeaderMessageId;
  const ordered = messages.filter(message => !isReply(message));
  // The latest first: those that answer the same message end up in the order of their dates.
  for (const reply of messages.filter(isReply).reverse()) {
    const answered = ordered.findIndex(
      ({ headerMessageId }) => headerMessageId === reply.replyToHeaderMessageId,
    );
    ordered.splice(answered === -1 ? ordered.length : answered + 1, 0, reply);
  }
  return ordered;
}
