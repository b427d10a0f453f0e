import { copiesIn } from '../connection/copies';
import type { ImapSession } from '../connection/imap-session';
import type { OpenFolder } from '../connection/open-folder';
import { ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
import type { FolderJSON } from '../model-json';
import { showAsNew } from './draft-row';
import { idApart } from './recognise-copy';
import type { StoredDraft } from './stored-drafts';

/** Not by the names of its folders: whoever has left Gmail with a copying program has these elsewhere, too. */
export const isGmail = (session: ImapSession) => session.offers('X-GM-EXT-1');

/**
 * Gmail has one message under each Message-ID, wherever it lies, and drops what is uploaded beside it. So the former text
 * of a draft goes before the new one comes. What others have written in it becomes a draft of its own: on other servers
 * both would stay. Returns false where that one message is a letter, since another device has sent the draft.
 *
 * @param isNeedless whether the draft has been sent or deleted here meanwhile
 */
export async function makeRoom(
  engine: Engine,
  session: ImapSession,
  { id, draft: { hMsgId }, copies }: StoredDraft,
  folder: FolderJSON,
  isNeedless: () => boolean,
): Promise<boolean> {
  const { folders, places, store } = engine;
  // No server ever had it.
  if (copies.length === 0 && !places.digestOf(id)) return true;
  // People can hide all mail from mail programs. Out of the trash, the former text would come back.
  for (const place of [folders.withRole('all') ?? folder, folders.withRole('trash')]) {
    if (!place) continue;
    const former = await session.inFolder(place.path, async open => {
      const found = await copiesIn(open, hMsgId);
      const uids = found.map(({ uid }) => uid);
      const marks = await open.flags(uids);
      if (marks.some(({ flags }) => !flags.has('\\Draft'))) return 'a letter';
      const others = found.filter(({ digest }) => !copies.includes(digest));
      for (const { uid, digest } of others) {
        const text = await sourceOf(open, uid);
        const apart = text && withMessageId(text, idApart(digest, hMsgId));
        // What was thrown away stays so.
        const { path } = place.role === 'trash' ? place : folder;
        if (apart) await session.append(path, apart, ['\\Draft', '\\Seen']);
      }
      return uids;
    });
    if (former === 'a letter') return false;
    if (former.length === 0) continue;
    // Whoever is sending it has asked already whether it is still there.
    if (isNeedless()) return true;
    // From now on it can leave without that question.
    store.change('now', change => showAsNew(change, id));
    await removeCopies(engine, session, place.path, former);
    return true;
  }
  return true;
}

/** What Gmail has made of the new text: it may write the headers in its own way, and the copy is known by them. */
export async function digestOfNew(
  open: OpenFolder,
  headerMessageId: string,
  uid: number,
  date: number,
): Promise<string> {
  const copy = (await copiesIn(open, headerMessageId)).find(other => other.uid === uid);
  // Another device has brought its own in that moment.
  if (copy?.date !== date) throw new Error('Gmail has kept another text of the draft');
  return copy.digest;
}

/** Removes copies of drafts for good. At Gmail they would go on lying among all mail, but for those in the trash. */
export async function removeCopies(
  { folders, log }: Engine,
  session: ImapSession,
  path: string,
  uids: readonly number[],
): Promise<void> {
  if (uids.length === 0) return;
  const trash = isGmail(session) ? folders.withRole('trash') : undefined;
  if (!trash || trash.path === path) return session.inFolder(path, open => open.remove(uids));
  const { uids: moved } = await session.inFolder(path, open => open.move(uids, trash.path));
  try {
    await session.inFolder(trash.path, open => open.remove([...(moved?.values() ?? [])]));
  } catch (error) {
    if (!(error instanceof ServerRefusal)) throw error;
    log.write('The server keeps a former copy of a draft in the trash', error);
  }
}

async function sourceOf(open: OpenFolder, uid: number): Promise<Buffer | undefined> {
  for await (const { source } of open.sources([uid])) return source;
  return undefined;
}

function withMessageId(source: Buffer, headerMessageId: string): Buffer {
  const end = source.indexOf('\r\n\r\n');
  const header = source.toString('latin1', 0, end);
  const field = /^Message-ID:.*(\r\n[ \t].*)*/im;
  const renamed = header.replace(field, () => `Message-ID: <${headerMessageId}>`);
  return Buffer.concat([Buffer.from(renamed, 'latin1'), source.subarray(end)]);
}
