import {
  visibleText,
  type Category,
  type Contact,
  type Message,
  type Thread,
} from 'quenby-exports';
import { isMessageAllowed, isThreadAllowed } from './mcp-access-control';
import { shownHTML } from './shown-html';

// What assistants get to see of the mail. Nothing is left of what they may not see.

/** Some of it may be text that the sender has hidden from people: no more than their own lists show. */
const LONGEST_UNSEEN = 100;
/** As long as snippets are. */
const LONGEST_SEEN = 400;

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
    snippet: snippet?.slice(0, LONGEST_UNSEEN),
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

export async function serializeThreadDetail(thread: Thread, messages: readonly Message[]) {
  if (!isThreadAllowed(thread)) return null;
  const { id, subject, unread, starred, accountId, lastMessageReceivedTimestamp } = thread;
  const details = [];
  for (const message of messages) {
    const detail = await serializeMessageDetail(message);
    if (detail) details.push(detail);
  }
  return {
    id,
    subject,
    unread,
    starred,
    accountId,
    lastMessageReceivedTimestamp,
    categories: thread.categories.map(serializeCategory),
    messages: details,
  };
}

/** With its body, which must have been loaded. */
export async function serializeMessageDetail(message: Message) {
  if (!isMessageAllowed(message)) return null;
  const { id, headerMessageId, threadId, subject, date, plaintext } = message;
  const isHTML = Boolean(message.body) && !plaintext;
  const body = isHTML ? await shownHTML(message.body!) : message.body;
  const snippet = isHTML
    ? visibleText(body!, { maxLength: LONGEST_SEEN }).replace(/\s+/g, ' ').trim()
    : message.snippet;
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
