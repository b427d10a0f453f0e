import type { Engine } from '../engine';
import type { MailChange } from '../mail/mail-change';
import type { ContactBookJSON } from '../model-json';
import { type DavCollection, DavRows, noteCollection } from './dav-objects';

/** A card of an account without a server for them. It lies in the state file. */
export interface LocalCard {
  readonly objectId: string;
  readonly text: string;
}

export function localBook({ ids }: Pick<Engine, 'ids'>): DavCollection {
  return {
    id: ids.collection('this computer'),
    kind: 'contacts',
    url: '',
    holds: 'VCARD',
    isReadOnly: 0,
    isOthers: 0,
    syncToken: '',
    changeTag: '',
    missing: 0,
  };
}

export const isLocal = ({ url }: Pick<DavCollection, 'url'>) => url === '';

export function showLocalBook(change: MailChange, engine: Pick<Engine, 'ids' | 'account'>): void {
  const book = localBook(engine);
  noteCollection(change, book);
  change.saveInPlace<ContactBookJSON>('ContactBook', {
    id: book.id,
    aid: engine.account.id,
    source: 'local',
    __cls: 'ContactBook',
  });
}

export const localCards = ({ state }: Pick<Engine, 'state'>) =>
  state.all<LocalCard>('SELECT objectId, text FROM LocalCard');

/** `text` null deletes the card. */
export function keepLocalCard(
  { state }: Pick<Engine, 'state'>,
  objectId: string,
  text: string | null,
): void {
  if (text === null) state.run('DELETE FROM LocalCard WHERE objectId = ?', objectId);
  else state.run('INSERT OR REPLACE INTO LocalCard (objectId, text) VALUES (?, ?)', objectId, text);
}

/** After the database was made anew. */
export async function restoreLocalCards(engine: Engine): Promise<void> {
  const { store, ids } = engine;
  const book = localBook(engine);
  const cards = localCards(engine).filter(
    ({ objectId }) => !store.database.get('SELECT 1 FROM EngineDavObject WHERE id = ?', objectId),
  );
  if (cards.length === 0) return;
  store.change('soon', change => showLocalBook(change, engine));
  await store.changeSlowly(cards, (change, { objectId, text }) => {
    new DavRows(change, ids).takeIn(book, { url: `local:${objectId}`, etag: 'local', text });
  });
}
