import { ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
import { findNamedFolder, knowFolders } from '../folders/named-folder';
import { isShownApart } from '../folders/shown-apart';
import { makeSnoozedFolder } from '../folders/snoozed-folder';
import { groupByFolder, type Place } from '../mail/places';
import type { FolderReference, FolderRole, MessageJSON } from '../model-json';
import {
  dropWishes,
  messagesOf,
  noteOf,
  notesOfUndo,
  showWishes,
  threadsOf,
  type MailTask,
  type MessageNote,
} from './message-notes';
import { moveMessages } from './move-messages';
import { movesThatStand } from './moves-that-stand';
import type { TaskWork } from './task-work';

interface ChangeFolderTask extends MailTask {
  readonly folder: FolderReference;
  readonly previousFolder?: FolderReference;
  /** The person may not have seen the mail in that folder's list. */
  readonly isPreviousGuessed?: boolean;
  /** What has left `previousFolder` by then stays where it is. The finished task names what was moved. */
  readonly onlyFromPrevious?: boolean;
}

/** Moves conversations or messages into a folder. */
export const changeFolderTask: TaskWork<ChangeFolderTask, MessageNote[]> = {
  lane: 'mail',

  prepare(task, engine) {
    const { id: folderId } = findNamedFolder(engine, task.folder);
    // Each message goes back to where it was; the task names only one of these folders.
    const undone = notesOfUndo(task, engine, before => ({
      folderId: engine.folders.current(before.folderId)?.id ?? folderId,
    }));
    if (undone) return undone;
    const ofThreads = threadsOf(task, engine).flatMap(messages =>
      movedWithThread(messages, task, engine),
    );
    const isLeft = leftBy(task, engine);
    return [...ofThreads, ...messagesOf(task, engine)]
      .filter(({ folder }) => folder.id !== folderId && isLeft(folder.id))
      .map(message => noteOf(message, { folderId }, engine));
  },

  changeLocally: showWishes,

  async changeServer(task, notes, engine, isRepeat) {
    await knowFolders(engine);
    const { id } = findNamedFolder(engine, task.folder);
    const isLeft = leftBy(task, engine);
    const stands = movesThatStand(notes, engine, task);
    const leaves = (place: Place) => isLeft(place.folderId) && stands(place);
    const brought = new Set<string>();
    const move = async (messages: MessageNote[], target: FolderReference, isAgain: boolean) => {
      for (const one of await moveMessages(messages, target, engine, isAgain, leaves)) {
        brought.add(one);
      }
    };
    const wished = notes.map(note => ({ note, folderId: note.wish.folderId ?? id }));
    for (const [folderId, there] of groupByFolder(wished)) {
      const target = engine.folders.current(folderId) ?? findNamedFolder(engine, task.folder);
      await makeSnoozedFolder(engine, target);
      const messages = there.map(({ note }) => note);
      try {
        await move(messages, target, isRepeat);
      } catch (error) {
        if (!(error instanceof ServerRefusal)) throw error;
        // Another program may have renamed the folder.
        await engine.findMoved();
        const renamed = engine.folders.current(target.id);
        if (!renamed || renamed.id === target.id) throw error;
        await move(messages, renamed, true);
      }
    }
    if (task.onlyFromPrevious) return { threadIds: threadsWith(brought, engine) };
  },

  settle: dropWishes,
};

/** Whether the task takes anything out of a folder. */
function leftBy(
  { previousFolder, onlyFromPrevious }: ChangeFolderTask,
  engine: Engine,
): (folderId: string) => boolean {
  if (!onlyFromPrevious || !previousFolder) return () => true;
  return id => id === findNamedFolder(engine, previousFolder).id;
}

function threadsWith(messageIds: ReadonlySet<string>, { store }: Engine): readonly string[] {
  const threadIds = [...messageIds].flatMap(id => store.message(id)?.threadId ?? []);
  return [...new Set(threadIds)];
}

/** Where conversations go to be out of the way. Nobody means by that what they have filed. */
const OUT_OF_THE_WAY: readonly FolderRole[] = ['archive', 'all', 'trash', 'snoozed'];

/**
 * Drafts stay where the composer finds them, and sent mail stays in Sent, unless that is what the
 * person is looking at or nothing else is there to move. Spam and deleted mail are shown apart from the
 * rest of their conversation, and so they are moved.
 */
function movedWithThread(
  messages: readonly MessageJSON[],
  { folder: target, previousFolder, isPreviousGuessed }: ChangeFolderTask,
  engine: Engine,
): readonly MessageJSON[] {
  const mail = messages.filter(message => !message.draft);
  // Also when it has just left the folder in which the person sees it.
  if (mail.length < 2) return mail;
  const list = previousFolder && (engine.folders.current(previousFolder.id) ?? previousFolder);
  const sparesFiled =
    OUT_OF_THE_WAY.includes(findNamedFolder(engine, target).role) || list?.role === 'snoozed';
  const isFiledThere = list && isOwnFolder(list);
  if (sparesFiled && isFiledThere && !isPreviousGuessed) {
    return mail.filter(({ folder }) => folder.id === list.id);
  }
  const shown = mail.filter(({ folder }) =>
    list && isShownApart(list) ? folder.role === list.role : !isShownApart(folder),
  );
  const seen = shown.length > 0 ? shown : mail;
  const received = seen.filter(({ folder }) => folder.role !== 'sent');
  const moving = list?.role === 'sent' || received.length === 0 ? seen : received;
  if (!sparesFiled) return moving;
  const others = moving.filter(({ folder }) => !isOwnFolder(folder));
  // Seen in another list, there was something else a moment ago, and another program has taken it away.
  const wasElsewhere = list && !isFiledThere;
  return wasElsewhere || others.length > 0 ? others : moving;
}

/** Made by the person, to file mail in it. */
function isOwnFolder({ role }: Pick<FolderReference, 'role'>): boolean {
  return !role;
}
