import type { Engine } from '../engine';
import { collectionsOf, type DavObject, davObject, DavRows, shownText } from './dav-objects';

/** An earlier version noted the UIDs of cards with their prefix, and found no group that names them. */
export async function readPrefixedAnew({ store, ids, account }: Engine): Promise<void> {
  const objects = store.database.all<Pick<DavObject, 'id'>>(
    `SELECT id FROM EngineDavObject
      WHERE accountId = ? AND tableName IN ('Contact', 'ContactGroup') AND uid LIKE 'urn:uuid:%'`,
    account.id,
  );
  if (objects.length === 0) return;
  const collections = new Map(collectionsOf(store).map(each => [each.id, each]));
  await store.changeSlowly(objects, (change, { id }) => {
    const object = davObject(change, id);
    const collection = object && collections.get(object.collectionId);
    const text = object && shownText(change, object);
    if (collection && text) new DavRows(change, ids).show(collection, { ...object, text });
  });
}
