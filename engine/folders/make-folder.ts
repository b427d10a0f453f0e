import type { ImapSession } from '../connection/imap-session';
import { ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
import type { FolderReference } from '../model-json';

/** Makes a folder on the server, unless it is there. */
export async function makeFolder(session: ImapSession, path: string): Promise<void> {
  try {
    await session.createFolder(path);
  } catch (error) {
    // Not every server says that this is why it refuses.
    const isThere = async () => (await session.list(false)).some(folder => folder.path === path);
    if (!(error instanceof ServerRefusal) || !(await isThere())) throw error;
  }
}

/** Spares a new folder the wait until the reading of the whole mailbox comes there. */
export async function noteIfEmpty(
  session: ImapSession,
  { folders, store }: Engine,
  { id, path }: Pick<FolderReference, 'id' | 'path'>,
): Promise<void> {
  const status = await session.status(path);
  if (status.messages !== 0 || !status.uidValidity || folders.state(id)?.uidValidity) return;
  const numbering = { uidValidity: Number(status.uidValidity), uidNext: status.uidNext ?? 1 };
  const highestModseq = String(status.highestModseq ?? '');
  store.change('now', change => folders.beginEmpty(change, id, { ...numbering, highestModseq }));
}
