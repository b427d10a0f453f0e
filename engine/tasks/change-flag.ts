import type { Engine } from '../engine';
import { inTheirFolders, type MessageNote } from './message-notes';

/** Sets or removes a flag on the server where it is not so yet. */
export async function changeFlag(
  notes: readonly MessageNote[],
  engine: Engine,
  flag: '\\Seen' | '\\Flagged',
  isSet: boolean,
): Promise<void> {
  await inTheirFolders(notes, engine, async (open, placesThere) => {
    const uids = placesThere.map(({ uid }) => uid);
    if (isSet) await open.addFlags(uids, [flag]);
    else await open.removeFlags(uids, [flag]);
    engine.store.change('now', change => {
      for (const place of placesThere) {
        const marks = flag === '\\Seen' ? { unread: !isSet } : { starred: isSet };
        engine.places.put(change, { ...place, ...marks });
      }
    });
  });
}
