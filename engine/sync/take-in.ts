import type { MessageSummary } from '../connection/open-folder';
import type { Engine } from '../engine';
import type { MailChange } from '../mail/mail-change';
import { mark, markOnce } from '../mail/marks';
import { threadOf } from '../mail/threading';
import {
  isFromUser,
  isSentBy,
  messageKey,
  readHeaders,
  readStructure,
  type MessageHeaders,
} from '../message';
import type { FolderReference, MessageJSON } from '../model-json';

/** Where messages are being read. */
export interface ReadFolder {
  readonly folder: FolderReference;
  /** Messages from this UID on are new to the account, if they are not known from elsewhere. */
  readonly firstNewUid: number;
}

interface KnownMessage {
  readonly id: string;
  readonly digest: string;
  readonly places: number;
}

/**
 * Makes or updates the row of a message that the server has listed. A message that is known already
 * keeps its row when it was moved here, by another program or by a task of ours.
 */
export function takeIn(
  change: MailChange,
  engine: Engine,
  { folder, firstNewUid }: ReadFolder,
  summary: MessageSummary,
): void {
  if (summary.flags.has('\\Deleted')) return;
  const place = {
    folderId: folder.id,
    uid: summary.uid,
    unread: !summary.flags.has('\\Seen'),
    starred: summary.flags.has('\\Flagged'),
  };
  const known = engine.places.at(folder.id, summary.uid);
  if (known) return engine.places.put(change, { ...place, messageId: known.messageId });

  const headers = readHeaders(summary.headers, {
    time: Math.floor(summary.arrivedAt.getTime() / 1000),
    size: summary.size,
  });
  const namesakes = messagesNamed(change, headers.hMsgId);
  const same = namesakes.filter(({ digest }) => digest === headers.digest || digest === '');
  const waiting = same.find(({ places }) => places === 0);
  if (waiting) {
    change.database.run(
      'UPDATE EngineMessage SET digest = ? WHERE id = ?',
      headers.digest,
      waiting.id,
    );
    return engine.places.put(change, { ...place, messageId: waiting.id });
  }

  const id = freeId(change, engine, folder, headers, same.length);
  const message = messageFrom(change, engine, folder, id, headers, summary);
  change.database.run(
    'INSERT INTO EngineMessage (id, accountId, digest, marks) VALUES (?, ?, ?, ?)',
    id,
    engine.account.id,
    headers.digest,
    same.length > 0 ? mark.copy : 0,
  );
  const isNew =
    summary.uid >= firstNewUid &&
    same.length === 0 &&
    !message.draft &&
    !isFromUser(engine.account.ownAddresses, message);
  const isAnnounced = isNew && markOnce(change, id, mark.announced);
  change.saveMessage(message, isAnnounced ? { headersSyncComplete: true } : {});
  engine.places.put(change, { ...place, messageId: id });
}

/**
 * Rows with the same Message-ID. An empty digest belongs to mail written here. The plus keeps SQLite
 * from looking through all messages of the account instead.
 */
function messagesNamed(change: MailChange, headerMessageId: string): KnownMessage[] {
  return change.database.all<KnownMessage>(
    `SELECT EngineMessage.id, digest,
        (SELECT COUNT(*) FROM EnginePlace WHERE messageId = EngineMessage.id) AS places
      FROM Message JOIN EngineMessage ON EngineMessage.id = Message.id
      WHERE headerMessageId = ? AND +Message.accountId = ?`,
    headerMessageId,
    change.account.id,
  );
}

function freeId(
  change: MailChange,
  { ids, account }: Engine,
  folder: FolderReference,
  { hMsgId, digest, ...people }: MessageHeaders,
  sameMessages: number,
): string {
  const isReceivedCopy =
    isFromUser(account.ownAddresses, people) &&
    !isSentBy(account.ownAddresses, { ...people, folder }) &&
    folder.role !== 'drafts';
  const isTaken = (id: string) => change.message(id) !== undefined;
  const plain = ids.message(messageKey(hMsgId, { isReceivedCopy }));
  if (!isTaken(plain)) return plain;
  const apart = { isReceivedCopy, ...(sameMessages === 0 && { digest }) };
  if (sameMessages === 0) {
    const id = ids.message(messageKey(hMsgId, apart));
    if (!isTaken(id)) return id;
  }
  for (let copy = 2; ; copy++) {
    const id = ids.message(messageKey(hMsgId, { ...apart, copy }));
    if (!isTaken(id)) return id;
  }
}

function messageFrom(
  change: MailChange,
  { ids, account }: Engine,
  folder: FolderReference,
  id: string,
  headers: MessageHeaders,
  summary: MessageSummary,
): MessageJSON {
  const { from, to, cc, bcc, replyTo, date, subject, hMsgId, references, inReplyTo } = headers;
  const files = summary.structure
    ? readStructure(summary.structure, { ids, accountId: account.id, messageId: id }).files
    : [];
  const draft = folder.role === 'drafts' || summary.flags.has('\\Draft');
  return {
    id,
    aid: account.id,
    metadata: [],
    to,
    cc,
    bcc,
    from,
    replyTo,
    date,
    files: files.map(file => file.json),
    unread: !summary.flags.has('\\Seen'),
    events: [],
    starred: summary.flags.has('\\Flagged'),
    snippet: '',
    threadId: threadOf(change, ids, {
      hMsgId,
      references,
      inReplyTo,
      subject,
      date,
      people: [...from, ...to, ...cc],
    }),
    hMsgId,
    subject,
    draft,
    ...(draft && { pristine: false }),
    ...(inReplyTo[0] !== undefined && { rthMsgId: inReplyTo[0] }),
    folder,
    ...(headers.hListUnsub && { hListUnsub: headers.hListUnsub }),
    ...(headers.hListUnsubPost && { hListUnsubPost: headers.hListUnsubPost }),
    __cls: 'Message',
  };
}
