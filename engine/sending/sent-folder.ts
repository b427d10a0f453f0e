import { copiesIn, type Copy } from '../connection/copies';
import type { OpenFolder } from '../connection/open-folder';
import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import { refreshFolders } from '../folders/refresh-folders';

/** Without it nothing may leave; the client asks the person to name one. */
export class FolderMissing extends KeyedError {
  constructor(key: 'no-sent-folder' | 'no-trash-folder') {
    super(key, 'The account lacks a folder that sending needs');
  }
}

/** Makes sure, before anything leaves, that there is a place for the user's copy. */
export async function needSentFolder(engine: Engine, isMarked: boolean): Promise<void> {
  const { folders, server } = engine;
  // The person may have just made it.
  if (!folders.withRole('sent')) {
    await server.use('task', session => refreshFolders(session, engine));
  }
  if (!folders.withRole('sent')) throw new FolderMissing('no-sent-folder');
  if (!isMarked || folders.withRole('trash')) return;
  const isGmail = await server.use('task', async session => session.offers('X-GM-EXT-1'));
  // Its marked copies can only be removed by way of the trash.
  if (isGmail) throw new FolderMissing('no-trash-folder');
}

/** How many copies of a message the folder holds: some servers put them there themselves. */
export async function countSentCopies(
  { folders, server }: Engine,
  headerMessageId: string,
  date: number,
): Promise<number> {
  const folder = folders.withRole('sent');
  if (!folder) return 0;
  return server.use('task', session =>
    session.inFolder(
      folder.path,
      async open => (await sentCopiesIn(open, headerMessageId, date)).length,
    ),
  );
}

/** Oldest first. Not by digest: servers change other fields, a sender's name for one. */
export async function sentCopiesIn(
  open: OpenFolder,
  headerMessageId: string,
  date: number,
): Promise<Copy[]> {
  const copies = await copiesIn(open, headerMessageId, new Date(date * 1000));
  return copies.filter(copy => copy.date === date);
}
