import type { OpenFolder } from '../connection/open-folder';
import type { MailDatabase } from '../database/mail-database';
import { markedDraftIn } from '../folders/folder-roles';
import type { Folders } from '../folders/folders';
import { isShownApart } from '../folders/shown-apart';
import type { StoredDrafts } from '../drafts/stored-drafts';
import type { FolderJSON, FolderRole, MessageJSON } from '../model-json';
import type { MailChange } from './mail-change';
import { mark } from './marks';
import type { Wishes } from './wishes';

/** A message on the server: in which folder, under which number, and how it is marked there. */
export interface Place {
  readonly folderId: string;
  readonly uid: number;
  readonly messageId: string;
  readonly unread: boolean;
  readonly starred: boolean;
}

/** Where a message lies that is looked for with its conversation. */
export interface PlaceInThread extends Place {
  readonly threadId: string;
  /** Of the message, in Unix seconds. */
  readonly date: number;
}

/** Where people look for a message that lies in several folders. The first of these counts as its own. */
const LOOKED_FOR_IN: readonly FolderRole[] = [
  'drafts',
  'inbox',
  'snoozed',
  '',
  'archive',
  'sent',
  'important',
  'starred',
  'all',
  'spam',
  'trash',
];

/** Drafts are no conversations yet, and lists would show them as such. */
const NOT_AMONG_ALL: readonly FolderRole[] = ['spam', 'trash', 'drafts'];

/** Stands for the message at a place that has no row. */
const NOBODYS = '';

/** For sorting. */
export function byWhereLookedFor(a: FolderRole, b: FolderRole): number {
  return LOOKED_FOR_IN.indexOf(a) - LOOKED_FOR_IN.indexOf(b);
}

interface PlaceRow extends Omit<Place, 'unread' | 'starred'> {
  readonly unread: number;
  readonly starred: number;
}

/**
 * The server's truth about this account's messages. Rows of messages show it, except for what
 * unfinished tasks want otherwise.
 */
export class Places {
  constructor(
    private readonly database: MailDatabase,
    private readonly folders: Folders,
    private readonly wishes: Wishes,
    private readonly drafts: Pick<StoredDrafts, 'get'>,
  ) {}

  at(folderId: string, uid: number): Place | undefined {
    const row = this.database.get<PlaceRow>(
      'SELECT * FROM EnginePlace WHERE folderId = ? AND uid = ?',
      folderId,
      uid,
    );
    return row && placeOf(row);
  }

  of(messageId: string): Place[] {
    return this.database
      .all<PlaceRow>('SELECT * FROM EnginePlace WHERE messageId = ?', messageId)
      .map(placeOf);
  }

  /**
   * The same without a folder of all mail, which only repeats what lies in the others. The first one speaks for
   * the message.
   */
  shownPlaces(messageId: string): readonly Place[] {
    return asLookedFor(
      this.of(messageId),
      ({ folderId }) => this.folders.get(folderId)?.role ?? '',
    );
  }

  /**
   * Those that still hold in the open folder. The server may have numbered it anew since they were looked
   * up: then other messages lie there.
   */
  stillIn(open: Pick<OpenFolder, 'uidValidity'>, known: readonly Place[]): Place[] {
    const there = new Set<string>();
    for (const [folderId, places] of groupByFolder(known)) {
      if (!this.folders.isSame(folderId, open)) continue;
      const uids = JSON.stringify(places.map(({ uid }) => uid));
      const rows = this.database.all<Pick<PlaceRow, 'uid' | 'messageId'>>(
        `SELECT uid, messageId FROM EnginePlace
          WHERE folderId = ? AND uid IN (SELECT value FROM json_each(?))`,
        folderId,
        uids,
      );
      for (const row of rows) there.add(keyOf({ folderId, ...row }));
    }
    return known.filter(place => there.has(keyOf(place)));
  }

  /** Of messages in these conversations whose texts are not stored here, or outdated: one place for each. */
  withoutText(threadIds: readonly string[]): PlaceInThread[] {
    const rows = this.database.all<PlaceRow & Omit<PlaceInThread, keyof Place>>(
      `SELECT EnginePlace.*, threadId, date FROM json_each(?) AS wanted
        CROSS JOIN Message ON threadId = wanted.value
        CROSS JOIN EnginePlace ON messageId = Message.id
        WHERE NOT EXISTS (SELECT 1 FROM MessageBody WHERE MessageBody.id = Message.id)
          OR EXISTS (SELECT 1 FROM EngineUnsearched AS unsearched WHERE isOutdated
            AND (unsearched.accountId, unsearched.date, unsearched.messageId) =
              (Message.accountId, Message.date, Message.id))`,
      JSON.stringify(threadIds),
    );
    const places = new Map(rows.map(row => [row.messageId, row]));
    return [...places.values()].map(row => ({
      ...placeOf(row),
      threadId: row.threadId,
      date: row.date,
    }));
  }

  uidsIn(folderId: string): number[] {
    return this.database
      .all<{ uid: number }>('SELECT uid FROM EnginePlace WHERE folderId = ?', folderId)
      .map(({ uid }) => uid);
  }

  /** The messages there that are known to be unread, or to have a star. */
  marked(folderId: string, mark: 'unread' | 'starred'): number[] {
    return this.database
      .all<{ uid: number }>(`SELECT uid FROM EnginePlace WHERE folderId = ? AND ${mark}`, folderId)
      .map(({ uid }) => uid);
  }

  /** How many messages are known to lie there. */
  count(folderId: string): number {
    return this.database.get<{ count: number }>(
      'SELECT COUNT(*) AS count FROM EnginePlace WHERE folderId = ?',
      folderId,
    )!.count;
  }

  /** What tells the message apart from others with the same Message-ID. */
  digestOf(messageId: string): string {
    const row = this.database.get<{ digest: string }>(
      'SELECT digest FROM EngineMessage WHERE id = ?',
      messageId,
    );
    return row?.digest ?? '';
  }

  /** The message lies there. Its row follows. */
  put(change: MailChange, place: Place): void {
    const other = this.at(place.folderId, place.uid);
    this.write(place);
    this.database.run('UPDATE EngineMessage SET lostAt = NULL WHERE id = ?', place.messageId);
    if (other && other.messageId !== place.messageId) this.dropDouble(change, other.messageId);
    this.show(change, place.messageId);
  }

  /** The server has told how the message is marked now: where folders are labels, it is so in all of them. */
  mark(change: MailChange, place: Place): void {
    const same = this.folders.areLabels ? this.of(place.messageId) : [];
    const { unread, starred } = place;
    for (const other of same) this.write({ ...other, unread, starred });
    this.put(change, place);
  }

  /** For a message whose row was made from what the server says. */
  putNew(change: MailChange, place: Place): void {
    this.write(place);
    // Of tasks that had to wait while the database was read anew.
    if (Object.keys(this.wishes.of(place.messageId)).length > 0) this.show(change, place.messageId);
  }

  /** Nobody is to see what lies there. Without its place, each look at the folder would ask for it anew. */
  passBy(place: Omit<Place, 'messageId'>): void {
    this.write({ ...place, messageId: NOBODYS });
  }

  private write({ folderId, uid, messageId, unread, starred }: Place): void {
    this.database.run(
      `INSERT OR REPLACE INTO EnginePlace (folderId, uid, messageId, unread, starred)
        VALUES (?, ?, ?, ?, ?)`,
      folderId,
      uid,
      messageId,
      Number(unread),
      Number(starred),
    );
  }

  /** Read from the server while a task was moving the message there, and taken for another one. */
  private dropDouble(change: MailChange, messageId: string): void {
    const message = change.message(messageId);
    if (message && this.of(messageId).length === 0) change.removeMessage(message);
  }

  /**
   * The message is no longer there. It may have been moved by another program, so its row stays
   * until it has turned up elsewhere or every folder has been looked at.
   */
  take(change: MailChange, { folderId, uid, messageId }: Place): void {
    this.database.run('DELETE FROM EnginePlace WHERE folderId = ? AND uid = ?', folderId, uid);
    if (this.of(messageId).length > 0) return this.show(change, messageId);
    if (this.wishes.of(messageId).folderId) return;
    if (!this.takeOverCopy(change, messageId)) this.lose(change, messageId);
  }

  /** A message that has left its folder may have been met in its new one before, and taken for a copy. */
  findCopy(change: MailChange, messageId: string): void {
    if (this.of(messageId).length === 0) this.takeOverCopy(change, messageId);
  }

  /** Lies nowhere on the server that we know of. What was written here may not have got there yet. */
  lose(change: MailChange, messageId: string, isOwed = this.digestOf(messageId) === ''): void {
    if (!isOwed) {
      const now = Date.now();
      this.database.run('UPDATE EngineMessage SET lostAt = ? WHERE id = ?', now, messageId);
    }
    const message = change.message(messageId);
    if (message) change.sumThread(message.threadId);
  }

  /** Two rows are one message. What was asked of the one that goes, and is kept on it, is meant for the other. */
  join(change: MailChange, going: MessageJSON, stayingId: string): void {
    this.database.run(
      'UPDATE EnginePlace SET messageId = ? WHERE messageId = ?',
      stayingId,
      going.id,
    );
    this.wishes.passOn(going.id, stayingId);
    change.removeMessage(going);
    const staying = change.message(stayingId);
    if (staying && going.metadata.length > 0) {
      change.metadata.passOn(going.id, stayingId);
      change.saveMessage({ ...staying, metadata: change.metadata.ofMessage(stayingId) });
    }
    this.show(change, stayingId);
  }

  /** Makes the message's row say what the server says and unfinished tasks want. */
  show(change: MailChange, messageId: string): void {
    const message = change.message(messageId);
    if (!message) return;
    const place = this.shownPlace(messageId);
    const wish = this.wishes.of(messageId);
    const { folder, otherFolders = [], ...rest } = message;
    const labels = this.folders.areLabels ? this.labelsOf(messageId) : [];
    const lyingIn =
      labels[0] ??
      this.folders.current(wish.folderId ?? place?.folderId ?? folder.id) ??
      // What was written here lies in no folder of the server yet; ours may have got another name.
      (folder.role && this.folders.withRole(folder.role));
    // Written on here, it comes back to the drafts from which another program has taken it.
    const isComingBack =
      message.draft &&
      !wish.folderId &&
      lyingIn &&
      lyingIn.role !== 'drafts' &&
      this.drafts.get(message.hMsgId);
    const drafts = isComingBack && this.folders.withRole('drafts');
    const current = drafts || lyingIn;
    const otherLabels = drafts ? [] : labels.slice(1);
    const draft = current ? this.isDraftIn(current, message) : message.draft;
    if (draft === undefined) return this.passByAll(change, messageId);
    // Its files may count otherwise from now on: text and files are read anew.
    if (draft && !message.draft) {
      this.database.run('DELETE FROM MessageBody WHERE id = ?', messageId);
    }
    const shown = {
      draft,
      unread: wish.unread ?? place?.unread ?? message.unread,
      starred: wish.starred ?? place?.starred ?? message.starred,
      folder: current ? this.folders.reference(current.id) : folder,
    };
    const others = otherLabels.map(({ id }) => this.folders.reference(id));
    const isSame =
      message.draft === shown.draft &&
      message.unread === shown.unread &&
      message.starred === shown.starred &&
      areSame([message.folder, ...otherFolders], [shown.folder, ...others]);
    if (isSame) change.sumThread(message.threadId);
    else {
      const inOthers = others.length > 0 && { otherFolders: others };
      change.saveMessage({ ...rest, ...shown, ...inOthers });
    }
  }

  /** The folder may have another role by now, or a task has moved the message there. undefined: nobody is to see it. */
  private isDraftIn(folder: FolderJSON, { draft, hMsgId }: MessageJSON): boolean | undefined {
    if (this.folders.areLabels) return draft;
    if (!draft) return folder.role === 'drafts';
    const meaning = markedDraftIn(folder);
    // What is written on here comes back to the drafts.
    if (meaning === 'draft' || this.drafts.get(hMsgId)) return true;
    return meaning === 'mail' ? false : undefined;
  }

  private passByAll(change: MailChange, messageId: string): void {
    for (const place of this.of(messageId)) this.passBy(place);
    this.lose(change, messageId);
  }

  /** The labels of a message as unfinished tasks want them, its own folder first. */
  private labelsOf(messageId: string): readonly FolderJSON[] {
    const isApart = (id: string) => {
      const folder = this.folders.current(id);
      return folder !== undefined && isShownApart(folder);
    };
    let ids = this.of(messageId).map(({ folderId }) => folderId);
    for (const { folderId, leaves, alsoIn = [] } of this.wishes.movesOf(messageId)) {
      // There it has no others.
      if (isApart(folderId)) ids = [folderId];
      else {
        const left = leaves && this.folders.current(leaves)?.id;
        const staying = ids.filter(id => id !== left && !isApart(id));
        ids = [...staying, folderId, ...alsoIn];
      }
    }
    const labels = new Map(
      ids.flatMap(id => {
        const folder = this.folders.current(id);
        return folder ? [[folder.id, folder] as const] : [];
      }),
    );
    const all = this.folders.withRole('all');
    if (all && labels.size > 0) {
      const isElsewhere = [...labels.values()].some(({ role }) => NOT_AMONG_ALL.includes(role));
      if (isElsewhere) labels.delete(all.id);
      // The server has it there at once, and we only see that later.
      else labels.set(all.id, all);
    }
    return [...labels.values()].sort((a, b) => byWhereLookedFor(a.role, b.role));
  }

  private shownPlace(messageId: string): Place | undefined {
    return this.shownPlaces(messageId)[0];
  }

  /**
   * A move that was seen from its end: the message had been found in its new folder before it was
   * missed in the old one, and had counted as a copy. The first row keeps its id, and with it stars,
   * snoozes and the open conversation. Returns whether it has a place now.
   */
  private takeOverCopy(change: MailChange, messageId: string): boolean {
    const copy = this.database.get<{ id: string }>(
      `SELECT other.id FROM EngineMessage AS one
        JOIN Message AS row ON row.id = one.id
        JOIN Message AS twin ON twin.headerMessageId = row.headerMessageId
        JOIN EngineMessage AS other ON other.id = twin.id
        WHERE one.id = ? AND other.id != one.id AND other.accountId = one.accountId
          AND other.digest = one.digest AND twin.draft = row.draft
          AND other.marks & ${mark.copy} AND other.lostAt IS NULL`,
      messageId,
    );
    const message = copy && change.message(copy.id);
    if (!message) return false;
    this.join(change, message, messageId);
    // A task may be moving the copy, which then lies nowhere either.
    return this.of(messageId).length > 0;
  }
}

/** Without a folder of all mail, unless there is nothing else. */
function asLookedFor<Item>(
  items: readonly Item[],
  roleOf: (item: Item) => FolderRole,
): readonly Item[] {
  const others = items.filter(item => roleOf(item) !== 'all');
  return (others.length > 0 ? others : [...items]).sort((a, b) =>
    byWhereLookedFor(roleOf(a), roleOf(b)),
  );
}

function areSame(
  some: readonly MessageJSON['folder'][],
  others: readonly MessageJSON['folder'][],
): boolean {
  const isSame = (index: number) =>
    some[index]!.id === others[index]!.id && some[index]!.role === others[index]!.role;
  return some.length === others.length && some.every((_, index) => isSame(index));
}

/** A message at a place: another one may get the same number. */
export function keyOf({
  folderId,
  uid,
  messageId,
}: Pick<Place, 'folderId' | 'uid' | 'messageId'>): string {
  return `${folderId} ${uid} ${messageId}`;
}

/** The server has one folder open at a time. */
export function groupByFolder<Item extends { readonly folderId: string }>(
  places: readonly Item[],
): Map<string, Item[]> {
  const groups = new Map<string, Item[]>();
  for (const place of places) {
    const group = groups.get(place.folderId);
    if (group) group.push(place);
    else groups.set(place.folderId, [place]);
  }
  return groups;
}

function placeOf(row: PlaceRow): Place {
  return { ...row, unread: row.unread !== 0, starred: row.starred !== 0 };
}
