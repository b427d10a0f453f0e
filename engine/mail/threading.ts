import type { ObjectIds } from '../ids';
import type { ContactJSON, MessageJSON } from '../model-json';
import type { MailChange } from './mail-change';

/** Beyond this a conversation no longer opens quickly; mailing robots make such ones. */
const MOST_MESSAGES = 500;
/** A forged header can name thousands. The first one and the last ones tell where a reply belongs. */
const MOST_REFERENCES = 100;
const LONGEST_PAUSE = 30 * 86_400;
/** Of answers only: what is forwarded begins a conversation with somebody else. */
const REPLY_PREFIX = /^\s*(?:(?:re|aw|sv|antw|vs|odp|ynt|res|rif)\s*(?:\[\d+\]\s*)?[:：]\s*)+/i;

/** What tells to which conversation a message belongs. */
export interface ThreadingKeys {
  readonly hMsgId: string;
  /** Oldest first. */
  readonly references: readonly string[];
  readonly inReplyTo: readonly string[];
  readonly subject: string;
  readonly date: number;
  readonly people: readonly ContactJSON[];
}

interface KnownThread {
  readonly id: string;
  readonly messages: number;
}

/**
 * The conversation of a message: the one that knows a message it refers to, or itself. Ids of
 * messages that never came are remembered too, so it does not matter in which order mail is read.
 */
export function threadOf(change: MailChange, ids: ObjectIds, keys: ThreadingKeys): string {
  const related = relatedIds(keys).map(id => [id, change.threadKnowing(id)] as const);
  const known = knownThreads(
    change,
    related.map(([, threadId]) => threadId),
  );
  const [full, open] = [true, false].map(isFull =>
    known.filter(({ messages }) => messages >= MOST_MESSAGES === isFull),
  ) as [KnownThread[], KnownThread[]];
  const existing =
    joined(change, full.length > 0 ? withContinuations(change, open, full) : open) ??
    threadOfSubject(change, keys);
  const threadId = existing
    ? namedAfterOldest(change, ids, keys, existing)
    : newThreadId(change, ids, keys);
  for (const [id, knownBy] of related) if (!knownBy) remember(change, id, threadId);
  for (const { id } of full) remember(change, keyOfContinuation(id), threadId);
  const topicKey = keyOfTopic(keys);
  if (topicKey) remember(change, topicKey, threadId);
  return threadId;
}

/** What goes on referring to a full conversation belongs together, too. */
function withContinuations(
  change: MailChange,
  open: readonly KnownThread[],
  full: readonly KnownThread[],
): KnownThread[] {
  const next = full.map(({ id }) => change.threadKnowing(keyOfContinuation(id)));
  const ids = [...open.map(({ id }) => id), ...next];
  return knownThreads(change, ids).filter(({ messages }) => messages < MOST_MESSAGES);
}

/** Remembered as the topics are: no Message-ID holds a blank. */
function keyOfContinuation(threadId: string): string {
  return `after ${threadId}`;
}

/**
 * A conversation has its id from its oldest message. Mail is read backwards at first: only so does
 * every computer come to the same id, by which snoozes and rules travel between them.
 */
function namedAfterOldest(
  change: MailChange,
  ids: ObjectIds,
  keys: ThreadingKeys,
  threadId: string,
): string {
  const id = ids.thread(rootOf(keys));
  if (id === threadId || keys.date >= start(change, threadId)) return threadId;
  if (countMessages(change, id) > 0) return threadId;
  moveThread(change, threadId, id);
  return id;
}

function rootOf({ hMsgId, references, inReplyTo }: ThreadingKeys): string {
  return references[0] ?? inReplyTo[0] ?? hMsgId;
}

function remember(change: MailChange, headerMessageId: string, threadId: string): void {
  change.database.run(
    `INSERT OR REPLACE INTO EngineReference (accountId, headerMessageId, threadId)
      VALUES (?, ?, ?)`,
    change.account.id,
    headerMessageId,
    threadId,
  );
}

/** The message itself first, then what it answers, the nearest first. */
function relatedIds({ hMsgId, references, inReplyTo }: ThreadingKeys): string[] {
  const root = references.slice(0, 1);
  const nearest = references.slice(-MOST_REFERENCES).reverse();
  return [...new Set([hMsgId, ...inReplyTo.slice(0, MOST_REFERENCES), ...nearest, ...root])];
}

function knownThreads(
  change: MailChange,
  threadIds: readonly (string | undefined)[],
): KnownThread[] {
  const ids = new Set(threadIds.filter(id => id !== undefined));
  return [...ids].map(id => ({ id, messages: countMessages(change, id) }));
}

function countMessages(change: MailChange, threadId: string): number {
  return change.database.get<{ count: number }>(
    'SELECT COUNT(*) AS count FROM Message WHERE threadId = ?',
    threadId,
  )!.count;
}

/** Of several conversations that turn out to be one, the older stays and takes in the others. */
function joined(change: MailChange, threads: readonly KnownThread[]): string | undefined {
  if (threads.length < 2) return threads[0]?.id;
  const total = threads.reduce((sum, { messages }) => sum + messages, 0);
  if (total >= MOST_MESSAGES) return threads[0].id;
  const [oldest, ...others] = [...threads].sort(
    (a, b) => start(change, a.id) - start(change, b.id),
  );
  for (const { id } of others) moveThread(change, id, oldest.id);
  return oldest.id;
}

function start(change: MailChange, id: string): number {
  const { first } = change.database.get<{ first: number | null }>(
    'SELECT MIN(date) AS first FROM Message WHERE threadId = ?',
    id,
  )!;
  return first ?? Infinity;
}

function moveThread(change: MailChange, from: string, to: string): void {
  const rows = change.database.all<{ data: string }>(
    'SELECT data FROM Message WHERE threadId = ?',
    from,
  );
  for (const { data } of rows) {
    change.saveMessage({ ...(JSON.parse(data) as MessageJSON), threadId: to });
  }
  change.database.run('UPDATE EngineReference SET threadId = ? WHERE threadId = ?', to, from);
}

/**
 * Some programs answer without naming the message they answer. Then the subject tells, if one of
 * the two has a reply prefix and comes later, and if the same person takes part in both.
 */
function threadOfSubject(change: MailChange, keys: ThreadingKeys): string | undefined {
  const topicKey = keyOfTopic(keys);
  const threadId = topicKey && change.threadKnowing(topicKey);
  const messages = threadId ? change.messagesOfThread(threadId) : [];
  if (messages.length === 0 || messages.length >= MOST_MESSAGES) return undefined;
  const [first] = messages;
  const isAnswer = hasReplyPrefix(keys.subject) && first.date <= keys.date;
  const isAnswered = hasReplyPrefix(first.subject) && first.date >= keys.date;
  const pause = Math.min(...messages.map(({ date }) => Math.abs(date - keys.date)));
  if ((!isAnswer && !isAnswered) || pause > LONGEST_PAUSE) return undefined;
  const people = new Set(keys.people.map(({ email }) => email.toLowerCase()));
  for (const own of change.account.ownAddresses) people.delete(own);
  const takesPart = messages.some(message =>
    [...message.from, ...message.to, ...message.cc].some(({ email }) =>
      people.has(email.toLowerCase()),
    ),
  );
  return takesPart ? threadId : undefined;
}

/** Under this the thread is remembered beside its Message-IDs, which never hold a blank. */
function keyOfTopic({ subject, references, inReplyTo }: ThreadingKeys): string | undefined {
  if (references.length > 0 || inReplyTo.length > 0) return undefined;
  const topic = subject.replace(REPLY_PREFIX, '').trim().toLowerCase();
  return topic && `subject ${topic}`;
}

function hasReplyPrefix(subject: string): boolean {
  return REPLY_PREFIX.test(subject);
}

function newThreadId(change: MailChange, ids: ObjectIds, keys: ThreadingKeys): string {
  const id = ids.thread(rootOf(keys));
  // Taken when that conversation is full: then this message begins its continuation.
  return countMessages(change, id) > 0 ? ids.thread(keys.hMsgId) : id;
}
