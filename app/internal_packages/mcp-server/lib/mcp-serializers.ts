import type { Category, Contact, Message, Thread } from 'quenby-exports';
import { isMessageAllowed, isThreadAllowed } from './mcp-access-control';
import { shownHTML } from './shown-html';

// What assistants get to see of the mail. Nothing is left of what they may not see.

export function serializeCategory({ id, displayName, role }: Category) {
  return { id, name: displayName || role };
}

export function serializeFolder(category: Category) {
  const { role, path } = category;
  return { ...serializeCategory(category), role: role || null, path: path || role };
}

export function serializeContact({ name, email }: Contact) {
  return { name, email };
}

export function serializeThreadSummary(thread: Thread, { includeMessageCount = false } = {}) {
  if (!isThreadAllowed(thread)) return null;
  const { id, subject, snippet, unread, starred, accountId } = thread;
  return {
    id,
    subject,
    snippet,
    unread,
    starred,
    lastMessageReceivedTimestamp: thread.lastMessageReceivedTimestamp,
    participantCount: thread.participants?.length ?? 0,
    accountId,
    categories: thread.categories.map(serializeCategory),
    // Nobody keeps count of them.
    ...(includeMessageCount && { messageCount: null }),
  };
}

export function serializeThreadDetail(thread: Thread, messages: readonly Message[]) {
  if (!isThreadAllowed(thread)) return null;
  const { id, subject, unread, starred, accountId, lastMessageReceivedTimestamp } = thread;
  return {
    id,
    subject,
    unread,
    starred,
    accountId,
    lastMessageReceivedTimestamp,
    categories: thread.categories.map(serializeCategory),
    messages: messages.flatMap(message => serializeMessageDetail(message) ?? []),
  };
}

/** With its body, which must have been loaded. */
export function serializeMessageDetail(message: Message) {
  if (!isMessageAllowed(message)) return null;
  const { id, headerMessageId, threadId, subject, date, snippet, plaintext } = message;
  const body = message.body && !plaintext ? shownHTML(message.body) : message.body;
  const { unread, starred, draft, replyToHeaderMessageId, accountId } = message;
  return {
    id,
    headerMessageId,
    threadId,
    from: message.from.map(serializeContact),
    to: message.to.map(serializeContact),
    cc: message.cc.map(serializeContact),
    bcc: message.bcc.map(serializeContact),
    subject,
    date,
    body,
    snippet,
    unread,
    starred,
    draft,
    replyToHeaderMessageId,
    accountId,
  };
}
