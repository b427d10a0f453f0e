import { readComponents, writeComponent } from '../../app/src/utils/content-lines';
import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import type { MailChange } from '../mail/mail-change';
import type { TaskJSON } from '../model-json';
import { StoredTasks } from '../tasks/stored-tasks';
import {
  collectionsOf,
  noteCollection,
  type DavCollection,
  davObject,
  DavRows,
  type DavTable,
  shownText,
} from './dav-objects';
import { isLocal, showLocalBook } from './local-book';
import { type MergedText, mergeTexts } from './merge-texts';
import { withMovedDates } from './moved-series';
import { forgetWriting } from './server-writing';
import { withCommonDates } from './single-dates';

/**
 * A new object's id follows from its UID, and so does its address. One that comes back has its former address:
 * the server may not have heard yet that it was deleted there.
 */
export function creationOf(
  engine: Engine,
  collection: DavCollection,
  { uid, tableName, text }: Pick<ObjectChange, 'uid' | 'tableName' | 'text'>,
): ObjectChange {
  const id = engine.ids.davObject(collection.id, uid);
  const ending = collection.kind === 'contacts' ? 'vcf' : 'ics';
  const known = davObject(engine.store, id);
  const url = isLocal(collection) ? `local:${id}` : new URL(`${id}.${ending}`, collection.url).href;
  return { id, uid, tableName, collection, url: known?.url ?? url, before: null, text };
}

/** A change of the person's to one event, task, card or group, as it is noted before it is made. */
export interface ObjectChange {
  readonly id: string;
  readonly uid: string;
  readonly tableName: DavTable;
  /** Whole, since a new database does not know it yet. */
  readonly collection: DavCollection;
  readonly url: string;
  /** What was shown until now; null for something new. */
  readonly before: string | null;
  /** Null to delete it. */
  readonly text: string | null;
  /** Of a deletion: what the server had, where something else was shown. */
  readonly knownBefore?: string | null;
  /** Of a deletion: what the person had before them, who may have been offline for hours. */
  readonly seen?: string;
  /** Of a deletion: the server must not tell the organizer that the person will not come. */
  readonly isQuiet?: boolean;
  /** Of the person's own meeting: whether its guests get letters of ours. Where nobody knows, the server decides. */
  readonly tellsGuests?: boolean;
  /** Comes back after a deletion. Where the server has refused that, what others have written stands. */
  readonly isRestored?: boolean;
}

/** What was deleted comes back. There is nothing to do where it still is, since the server has refused that. */
export function restorationOf({ store }: Engine, creation: ObjectChange): ObjectChange[] {
  const known = davObject(store, creation.id);
  const isThere = known && shownText(store, known) !== undefined;
  return isThere ? [] : [{ ...creation, isRestored: true }];
}

export function collectionNamed(engine: Engine, id: string): DavCollection {
  const collection = collectionsOf(engine.store).find(each => each.id === id);
  if (!collection) throw new KeyedError('refused', 'The calendar or address book is gone');
  return collection;
}

/** The named collection if it takes such components, else the person's first that does. */
export function collectionFor(engine: Engine, component: string, id?: string): DavCollection {
  const fitting = collectionsOf(engine.store).filter(
    ({ holds, isReadOnly }) => holds.split(',').includes(component) && !isReadOnly,
  );
  const collection =
    fitting.find(each => each.id === id) ?? fitting.find(({ isOthers }) => !isOthers);
  if (!collection) throw new KeyedError('refused', 'The account has no calendar for this');
  return collection;
}

/**
 * A text that a window has made from what it had read. What has come since stays, save where the
 * person has changed the same: of their own changes the later one stands.
 */
export function changeOf(engine: Engine, id: string, text: string, base?: string): ObjectChange {
  const object = davObject(engine.store, id);
  const shown = object && shownText(engine.store, object);
  if (!object || shown === undefined) throw new KeyedError('refused', 'It has been deleted');
  const { uid, tableName, url } = object;
  const collection = collectionNamed(engine, object.collectionId);
  const isNewer = base !== undefined && base !== shown;
  const merged = isNewer ? merge(base, text, shown, 'ours').text : text;
  return { id, uid, tableName, collection, url, before: shown, text: merged };
}

export function deletionOf(engine: Engine, id: string): ObjectChange | null {
  const object = davObject(engine.store, id);
  if (!object) return null;
  const { uid, tableName, url } = object;
  const collection = collectionNamed(engine, object.collectionId);
  const before = shownText(engine.store, object) ?? null;
  const knownBefore = object.serverText;
  return { id, uid, tableName, collection, url, before, text: null, knownBefore };
}

export function merge(
  base: string,
  ours: string,
  theirs: string,
  stronger: 'ours' | 'theirs',
): Omit<MergedText, 'text'> & { readonly text: string } {
  const texts = movedAlike(base, ours, theirs);
  const [before, here, there] = texts.map(text => readComponents(text)[0]);
  if (!before || !here || !there)
    return { text: stronger === 'ours' ? ours : theirs, isConflict: true, conflicts: [] };
  const { text, ...merged } = mergeTexts(
    ...(commonDates(...texts) ?? [before, here, there]),
    stronger,
  );
  return { text: writeComponent(text), ...merged };
}

function movedAlike(...texts: readonly [base: string, ours: string, theirs: string]) {
  if (!texts.every(text => /^R(RULE|DATE)/im.test(text))) return texts;
  try {
    return withMovedDates(texts);
  } catch {
    // Of a text that cannot be read, the lines are brought together.
    return texts;
  }
}

/** Undefined when there is nothing to bring together, or a text that cannot be read. */
function commonDates(base: string, ours: string, theirs: string) {
  if (!/^RECURRENCE-ID/im.test(base + ours + theirs)) return undefined;
  try {
    return withCommonDates([base, ours, theirs]);
  } catch {
    return undefined;
  }
}

/** Shows the change at once, and notes what the server has until it hears of it. */
export function showChange(change: MailChange, engine: Engine, wanted: ObjectChange): void {
  const { id, url, text, before, collection, uid, tableName } = wanted;
  const rows = new DavRows(change, engine.ids);
  const known = davObject(change, id);
  // A new database knows nothing of them; the server will tell.
  if (isLocal(collection)) showLocalBook(change, engine);
  else noteCollection(change, collection);
  if (text !== null) rows.show(collection, { url, etag: known?.etag ?? '', text });
  else if (known) rows.hide(known);
  else rows.note(collection, { url, etag: '' }, { id, uid, tableName });
  change.database.run(
    'UPDATE EngineDavObject SET serverText = ? WHERE id = ? AND serverText IS NULL',
    before ?? '',
    id,
  );
}

/** From now on the object shows the server's truth, unless another change of it is on its way. */
export function settleChange(
  change: MailChange,
  engine: Engine,
  task: TaskJSON,
  wanted: ObjectChange,
): void {
  if (!isChangedByTasks(engine, wanted.id, task.id)) settleShown(change, engine, wanted);
}

export function settleShown(
  change: MailChange,
  engine: Engine,
  { id, collection }: Pick<ObjectChange, 'id' | 'collection'>,
): void {
  const object = davObject(change, id);
  // The person may delete an event from a window or browser that has not heard of the server's text yet.
  if (object?.tableName !== 'Event') forgetWriting(id);
  if (!object || object.serverText === null) return;
  const { serverText, url, etag } = object;
  const rows = new DavRows(change, engine.ids);
  if (serverText !== '') {
    change.database.run('UPDATE EngineDavObject SET serverText = NULL WHERE id = ?', id);
    rows.show(collection, { url, etag, text: serverText });
  } else if (shownText(change, object) === undefined) {
    rows.remove(object);
  }
  // Else the server refused something new. It stays here, and is sent again at each start.
}

/** Whether an unfinished task, save the named one, changes this object. */
export const isChangedByTasks = ({ state }: Engine, objectId: string, except = '') =>
  new StoredTasks(state).areAbout(objectId, except);
