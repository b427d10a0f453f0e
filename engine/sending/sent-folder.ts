import type { OpenFolder } from '../connection/open-folder';
import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import { refreshFolders } from '../folders/refresh-folders';
import { readHeaders } from '../message';

/** What tells a message from another one that was sent of the same draft. */
export interface SentHeaders {
  readonly hMsgId: string;
  /** Unix seconds. */
  readonly date: number;
}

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

/** Whether the folder holds more copies than the known ones: some servers put them there. */
export async function isCopyInSent(
  { folders, server }: Engine,
  headers: SentHeaders,
  known: number,
): Promise<boolean> {
  const folder = folders.withRole('sent');
  if (!folder) return false;
  const copies = await server.use('task', session =>
    session.inFolder(folder.path, open => copiesIn(open, headers)),
  );
  return copies.length > known;
}

/** UIDs of the message's copies, oldest first. */
export async function copiesIn(open: OpenFolder, { hMsgId, date }: SentHeaders): Promise<number[]> {
  const copies: number[] = [];
  for await (const { uid, headers } of open.summaries(await open.uidsOfMessageId(hMsgId))) {
    // Servers change other fields: a sender's name, for one.
    if (readHeaders(headers, { time: Infinity, size: 0 }).date === date) copies.push(uid);
  }
  return copies.sort((a, b) => a - b);
}
