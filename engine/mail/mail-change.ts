import {
  buildPersistStatements,
  buildUnpersistStatements,
} from '../../app/src/flux/models/database-rows';
import { isEqual } from '../../app/src/flux/models/utils/equality';
import type { Value } from '../database/sqlite-file';
import { classOfTable, type TableName } from '../database/tables';
import { writeRow } from '../database/write-row';
import { withNewsOf, type Delta, type DeltaObject } from '../deltas';
import { summarizeThread } from '../message';
import type {
  FolderReference,
  MessageJSON,
  ModelJSON,
  PrintedMessageKeys,
  ThreadJSON,
} from '../model-json';
import { jsonText } from '../json-text';
import { MailReader } from './mail-reader';

/** What may be taken out of a line about a message that is gone: the client filters by these. */
type RemovedMessage = Pick<MessageJSON, 'id' | 'aid' | 'threadId' | 'draft' | 'hMsgId' | '__cls'>;

/**
 * One change of the mail, inside a transaction. Threads follow from their messages: whoever saves
 * or removes a message need not think of them. What was saved is printed after the commit.
 */
export class MailChange extends MailReader {
  private readonly saved = new Map<
    string,
    { readonly table: TableName; readonly object: DeltaObject }
  >();
  private readonly removed = new Map<
    string,
    { readonly table: TableName; readonly object: DeltaObject }
  >();
  private readonly threadsToSum = new Set<string>();
  private readonly threadsToPrint = new Set<string>();
  /** Of threads that have not changed since these were looked up. */
  private readonly knownMessages = new Map<string, readonly MessageJSON[]>();
  private readonly undoing: (() => void)[] = [];
  private readonly ending: (() => void)[] = [];
  /** Something that the search should find has changed. */
  outdatesSearch = false;

  /** For what the engine remembers of the change beside the database. `undo` runs when nothing was stored. */
  ifUndone(undo: () => void): void {
    this.undoing.push(undo);
  }

  /** The last memory first. */
  undone(): void {
    for (const undo of this.undoing.toReversed()) undo();
  }

  /** For rows that many items of the change add to: `write` runs once, after all of them. */
  atEnd(write: () => void): void {
    this.ending.push(write);
  }

  /** `printed`: what only the line carries. A body is stored as well, beside the row. */
  saveMessage(message: MessageJSON, printed: PrintedMessageKeys = {}): void {
    const before = this.message(message.id);
    const row = { ...message, v: (before?.v ?? 0) + 1 };
    writeRow(this.database, 'Message', before, row);
    this.recent.set(row.id, row);
    if (printed.body !== undefined) this.storeBody(message.id, printed.body);
    const isPlain = Object.keys(printed).length === 0;
    this.noteSaved('Message', isPlain ? row : { ...row, ...printed });
    if (before && before.threadId !== message.threadId) this.sumThread(before.threadId);
    if (before && before.date !== message.date) this.moveUnsearched(before, message.date);
    this.sumThread(message.threadId);
    const isRewritten = message.draft && printed.body !== undefined;
    if (before?.threadId !== message.threadId || before.draft !== message.draft || isRewritten) {
      this.noteUnsearched(message);
    }
  }

  /** The text of the message is to be read for the search. */
  private noteUnsearched(message: MessageJSON): void {
    this.noteLeftOut(message);
    this.outdatesSearch = true;
  }

  /** The search does not know the text of the message, and it cannot be read just now. */
  noteLeftOut({ date, id }: MessageJSON): void {
    this.database.run(
      'INSERT OR IGNORE INTO EngineUnsearched (accountId, date, messageId) VALUES (?, ?, ?)',
      this.account.id,
      date,
      id,
    );
  }

  /** The search knows the text of the message, or need not know it any more. */
  noteSearched({ date, id }: MessageJSON): void {
    this.database.run(
      'DELETE FROM EngineUnsearched WHERE accountId = ? AND date = ? AND messageId = ?',
      this.account.id,
      date,
      id,
    );
  }

  /** A draft gets a new date each time it is saved. The row is found by it. */
  private moveUnsearched({ id, date }: MessageJSON, newDate: number): void {
    this.database.run(
      `UPDATE OR REPLACE EngineUnsearched SET date = ?
        WHERE accountId = ? AND date = ? AND messageId = ?`,
      newDate,
      this.account.id,
      date,
      id,
    );
  }

  /** For texts that nobody waits for: the client reads them from the database when it needs them. */
  storeBody(messageId: string, body: string): void {
    this.database.run(
      'INSERT OR REPLACE INTO MessageBody (id, value) VALUES (?, ?)',
      messageId,
      body,
    );
  }

  removeMessage(message: MessageJSON): void {
    const { id, aid, threadId, draft, hMsgId, __cls } = message;
    const trace: RemovedMessage = { id, aid, threadId, draft, hMsgId, __cls };
    this.remove('Message', trace);
    this.database.run('DELETE FROM EngineMessage WHERE id = ?', id);
    this.database.run('DELETE FROM EnginePlace WHERE messageId = ?', id);
    this.noteSearched(message);
    this.sumThread(threadId);
  }

  /** Works out the thread anew, because something about its messages has changed. */
  sumThread(threadId: string): void {
    this.threadsToSum.add(threadId);
    this.knownMessages.delete(threadId);
  }

  /**
   * Prints the thread even when it stays as it is: a list has already taken it out, in expectation
   * of a task's effect, and shows it again only when it hears of it.
   */
  printThread(threadId: string): void {
    this.sumThread(threadId);
    this.threadsToPrint.add(threadId);
  }

  /** For threads: the fields that do not follow from messages, such as metadata. */
  saveThread(thread: ThreadJSON): void {
    const before = this.thread(thread.id);
    const row = { ...thread, v: (before?.v ?? 0) + 1 };
    writeRow(this.database, 'Thread', before, row);
    this.recent.set(row.id, row);
    this.noteSaved('Thread', row);
  }

  /** An object of any other class. `v` is raised here; `told` is only printed. */
  save<T extends ModelJSON>(table: TableName, object: T, told: object = {}): T {
    const row = { ...object, v: (this.object<ModelJSON>(table, object.id)?.v ?? 0) + 1 };
    const json: object = { ...row };
    this.runAll(buildPersistStatements(classOfTable(table), [{ ...json }]).statements);
    this.noteSaved(table, { ...row, ...told });
    return row;
  }

  /**
   * For calendars and address books: windows take the first in the table's own order, and a row that
   * is written anew would go to its end. Says nothing when nothing has changed.
   */
  saveInPlace<T extends ModelJSON>(table: 'Calendar' | 'ContactBook', object: T): void {
    const before = this.object<T>(table, object.id);
    if (!before) return void this.save(table, object);
    const row = { ...object, v: before.v };
    if (isEqual(row, before)) return;
    const changed = { ...row, v: (before.v ?? 0) + 1 };
    this.database.run(
      `UPDATE \`${table}\` SET data = ? WHERE id = ?`,
      jsonText(changed),
      object.id,
    );
    this.noteSaved(table, changed);
  }

  remove(table: TableName, object: DeltaObject): void {
    const json = { ...object };
    this.runAll(buildUnpersistStatements(classOfTable(table), [json]).statements);
    this.recent.delete(object.id);
    this.saved.delete(object.id);
    this.removed.set(object.id, { table, object });
  }

  override messagesOfThread(threadId: string): readonly MessageJSON[] {
    const known = this.knownMessages.get(threadId) ?? super.messagesOfThread(threadId);
    this.knownMessages.set(threadId, known);
    return known;
  }

  /** Brings the threads in line. What to print comes back in the order in which it makes sense. */
  finish(): Delta[] {
    for (const write of this.ending) write();
    for (const threadId of this.threadsToSum) this.sum(threadId);
    return [...deltasOf('persist', this.saved), ...deltasOf('unpersist', this.removed)].sort(
      (a, b) => Number(a.modelClass === 'Task') - Number(b.modelClass === 'Task'),
    );
  }

  /** The thread is to be found by its new folders, or no more. */
  private outdateSearchRow(threadId: string): void {
    this.database.run('UPDATE EngineSearchRow SET isOutdated = 1 WHERE threadId = ?', threadId);
    this.outdatesSearch = true;
  }

  private sum(threadId: string): void {
    const before = this.thread(threadId);
    const messages = this.messagesOfThread(threadId);
    if (messages.length === 0) {
      if (before) this.outdateSearchRow(threadId);
      if (before && !this.hasLostMessages(threadId)) {
        this.remove('Thread', {
          id: threadId,
          aid: this.account.id,
          __cls: 'Thread',
        } as DeltaObject);
      } else if (before) {
        this.replaceThread(before, { ...before, folders: [], labels: [], inAllMail: false });
      }
      return;
    }
    this.replaceThread(before, {
      id: threadId,
      aid: this.account.id,
      metadata: this.metadataOfThread(threadId),
      labels: [],
      ...summarizeThread(messages, this.account.ownAddresses),
      __cls: 'Thread',
    });
  }

  private replaceThread(before: ThreadJSON | undefined, after: ThreadJSON): void {
    if (before && areSame(before, after)) {
      if (this.threadsToPrint.has(after.id)) this.noteSaved('Thread', before);
      return;
    }
    if (before && !areSameFolders(before.folders, after.folders)) this.outdateSearchRow(after.id);
    this.saveThread(after);
  }

  private hasLostMessages(threadId: string): boolean {
    return !!this.database.get('SELECT 1 FROM Message WHERE threadId = ? LIMIT 1', threadId);
  }

  private noteSaved(table: TableName, object: DeltaObject): void {
    this.removed.delete(object.id);
    const earlier = this.saved.get(object.id)?.object;
    this.saved.set(object.id, { table, object: withNewsOf(earlier, object) });
  }

  private runAll(statements: readonly { sql: string; values: readonly Value[] }[]): void {
    for (const { sql, values } of statements) this.database.run(sql, ...values);
  }
}

/** Apart from the version. */
function areSame(before: ThreadJSON, after: ThreadJSON): boolean {
  // Nearly all changes show in a plain value, and to compare the others takes much longer.
  const plain = ['snippet', 'fmt', 'lmrt', 'lmst', 'unread', 'starred'] as const;
  if (plain.some(key => before[key] !== after[key])) return false;
  // Both were made here, so their keys have the same order.
  return JSON.stringify({ ...after, v: before.v }) === jsonText(before);
}

function areSameFolders(
  some: readonly FolderReference[],
  others: readonly FolderReference[],
): boolean {
  return (
    some.length === others.length &&
    some.every(({ id, role, path }, index) => {
      const other = others[index];
      return id === other.id && role === other.role && path === other.path;
    })
  );
}

function deltasOf(
  type: Delta['type'],
  objects: ReadonlyMap<string, { readonly table: TableName; readonly object: DeltaObject }>,
): Delta[] {
  const byTable = new Map<TableName, DeltaObject[]>();
  for (const { table, object } of objects.values()) {
    const sameTable = byTable.get(table);
    if (sameTable) sameTable.push(object);
    else byTable.set(table, [object]);
  }
  return [...byTable].map(([modelClass, modelJSONs]) => ({ type, modelClass, modelJSONs }));
}
