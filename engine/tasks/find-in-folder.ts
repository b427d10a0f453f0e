import { copiesIn } from '../connection/copies';
import type { Engine } from '../engine';
import type { FolderReference } from '../model-json';
import type { MessageNote } from './message-notes';

/** Looks by Message-ID for messages that are not known to lie in the folder, and notes their places. */
export async function findInFolder(
  notes: readonly MessageNote[],
  { id: folderId, path }: Pick<FolderReference, 'id' | 'path'>,
  { places, server, store }: Engine,
): Promise<void> {
  const isThere = ({ id }: MessageNote) => places.of(id).some(place => place.folderId === folderId);
  const missing = notes.filter(note => !isThere(note));
  if (missing.length === 0) return;
  await server.use('task', session =>
    session.inFolder(path, async open => {
      for (const { id: messageId, hMsgId, digest, unread, starred } of missing) {
        const copy = (await copiesIn(open, hMsgId)).find(
          // Numbers that are taken belong to other copies of the message.
          ({ uid, digest: found }) => found === digest && !places.at(folderId, uid),
        );
        if (!copy) continue;
        store.change('now', change => {
          places.put(change, { folderId, uid: copy.uid, messageId, unread, starred });
        });
      }
    }),
  );
}
