import { readCard } from '../../app/src/utils/card-facts';
import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import { forEachOwed } from '../owed-work';
import { DavFailure } from './dav-connection';
import { collectionsOf, type DavObject, davObject, DavRows, shownText } from './dav-objects';
import type { DavKind } from './find-homes';
import { isLocal, keepLocalCard, localBook, localCards } from './local-book';
import {
  collectionNamed,
  creationOf,
  isChangedByTasks,
  type ObjectChange,
  settleShown,
  showChange,
} from './object-changes';
import { LOGIN_REFUSED, uploadNow } from './upload';

/** Changes whose tasks are over or lost, and that the server still does not have. */

/** What a server has refused, or what a lost state file knew of, is tried once in each run. */
const tried = new Set<string>();

/** `again`: also what was tried before, since the reason may be gone. */
export async function sendWaiting(engine: Engine, kind: DavKind, again = false): Promise<void> {
  if (again) tried.clear();
  const waiting = engine.store.database
    .all<DavObject>(
      'SELECT * FROM EngineDavObject WHERE accountId = ? AND serverText IS NOT NULL',
      engine.account.id,
    )
    .filter(({ id }) => !tried.has(id) && !isChangedByTasks(engine, id));
  let isAway = false;
  await forEachOwed(waiting, async object => {
    if (isAway) return;
    const collection = collectionNamed(engine, object.collectionId);
    if (collection.kind !== kind) return;
    tried.add(object.id);
    const { id, uid, tableName, url, serverText } = object;
    const text = shownText(engine.store, object) ?? null;
    const before = serverText || null;
    await send(engine, { id, uid, tableName, collection, url, before, text }).catch(error => {
      // No server has looked at it yet. Until one does, the others must not wait, nor what is new there.
      if (!isRefusal(error)) tried.delete(id);
      isAway = !(error instanceof KeyedError || error instanceof DavFailure);
      engine.log.write('A change could not be sent', error);
    });
  });
}

/** A server for contacts has turned up: the cards of this computer move there. */
export async function moveLocalCards(engine: Engine): Promise<void> {
  const cards = localCards(engine);
  const books = collectionsOf(engine.store).filter(({ kind }) => kind === 'contacts');
  const book = books.find(each => !isLocal(each) && !each.isReadOnly);
  if (!book || (cards.length === 0 && !books.some(isLocal))) return;
  await forEachOwed(cards, async ({ objectId, text }) => {
    const card = readCard(text);
    if (card) {
      const tableName = card.isGroup ? 'ContactGroup' : 'Contact';
      const creation = creationOf(engine, book, { uid: card.uid, tableName, text });
      engine.store.change('soon', change => showChange(change, engine, creation));
      await send(engine, creation);
    }
    engine.store.change('soon', change => {
      const local = davObject(change, objectId);
      if (local) new DavRows(change, engine.ids).remove(local);
    });
    keepLocalCard(engine, objectId, null);
  });
  engine.store.change('soon', change => {
    const { id } = localBook(engine);
    const trace = { id, aid: engine.account.id, __cls: 'ContactBook' };
    if (change.object('ContactBook', id)) change.remove('ContactBook', trace);
    change.database.run('DELETE FROM EngineDavCollection WHERE id = ?', id);
  });
}

const isRefusal = (error: unknown) => error instanceof KeyedError && error.key !== LOGIN_REFUSED;

async function send(engine: Engine, wanted: ObjectChange): Promise<void> {
  const settle = () => engine.store.change('soon', change => settleShown(change, engine, wanted));
  await uploadNow(engine, wanted).catch((error: unknown) => {
    // What the server keeps must not stay hidden: nobody would know of it.
    if (isRefusal(error) && wanted.text === null) settle();
    throw error;
  });
  settle();
}
