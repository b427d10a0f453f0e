import type { ImapSession } from '../connection/imap-session';
import type { ListedMessage, OpenFolder } from '../connection/open-folder';
import { ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
import { groupByFolder, type Place } from '../mail/places';
import type { Reading } from './reading';

/**
 * For what has come into a folder and is known from another: asks there whether another program has moved it. Until
 * that folder has told, the message would show in both. Returns whether some of it still lies there.
 */
export async function noticeMoves(
  { connection, engine, folder, urgency }: Reading<ImapSession>,
  arrived: readonly ListedMessage[],
): Promise<boolean> {
  const known = arrived
    .flatMap(message => placesOfSame(engine, message))
    .filter(({ folderId }) => folderId !== folder.id);
  let isElsewhere = false;
  for (const [folderId, places] of groupByFolder(known)) {
    const former = engine.folders.get(folderId);
    if (!former) continue;
    const look = connection.use(urgency, session =>
      session.inFolder(former.path, open => takeMissing(engine, open, places)),
    );
    const isLeft = await look.catch((error: unknown) => {
      if (!(error instanceof ServerRefusal)) throw error;
      engine.log.write('Nobody knows whether new mail was moved from another folder', error);
      return true;
    });
    isElsewhere ||= isLeft;
  }
  return isElsewhere;
}

function placesOfSame({ places, store }: Engine, { gmailId, headers }: ListedMessage): Place[] {
  // Gmail shows one message in several folders.
  if (headers instanceof Error || gmailId !== undefined) return [];
  return store
    .messagesNamed(headers.hMsgId)
    .filter(({ id }) => places.digestOf(id) === headers.digest)
    .flatMap(({ id }) => places.of(id));
}

/** Takes note of those that the open folder has no more. Returns whether some of them are still there. */
export async function takeMissing(
  { drafts, folders, places, store }: Engine,
  open: OpenFolder,
  known: readonly Place[],
): Promise<boolean> {
  const found = await open.flags(places.stillIn(open, known).map(({ uid }) => uid));
  const there = new Set(found.filter(({ flags }) => !flags.has('\\Deleted')).map(({ uid }) => uid));
  const missing = places.stillIn(open, known).filter(({ uid }) => !there.has(uid));
  const { path, uidValidity } = open;
  store.change('now', change => {
    for (const place of missing) {
      const { messageId, uid } = place;
      const message = change.message(messageId);
      if (message && folders.withRole('drafts')?.path === path) {
        drafts.noteGone(message, { path, uidValidity, uid });
      }
      places.take(change, place);
    }
  });
  return there.size > 0;
}
