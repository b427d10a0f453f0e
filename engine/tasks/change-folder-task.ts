import { isOutOfTheWay } from '../../app/src/utils/out-of-the-way';
import { ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
import { findNamedFolder, knowFolders } from '../folders/named-folder';
import { isShownApart } from '../folders/shown-apart';
import { makeSnoozedFolder } from '../folders/snoozed-folder';
import { groupByFolder, type Place } from '../mail/places';
import type { FolderReference, MessageJSON } from '../model-json';
import {
  asKnownNow,
  dropWishes,
  messagesOf,
  noteOf,
  notesOfUndo,
  showWishes,
  threadsOf,
  type MailTask,
  type MessageNote,
} from './message-notes';
import { foldersOf, noteOfExchange, undoOfExchange } from './label-moves';
import { moveMessages } from './move-messages';
import { movesThatStand } from './moves-that-stand';
import type { TaskWork } from './task-work';

interface ChangeFolderTask extends MailTask {
  readonly folder: FolderReference;
  /** Where the person sees the mail. */
  readonly previousFolder?: FolderReference;
  /** They may not have seen it in that folder's list. */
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
    const { areLabels } = engine.folders;
    const undone = notesOfUndo(task, engine, before => ({
      ...(areLabels && undoOfExchange(before, engine)),
      folderId: engine.folders.current(before.folderId)?.id ?? folderId,
    }));
    if (undone) return undone;
    const isLeft = leftBy(task, engine);
    const noteMove = (message: MessageJSON) => {
      const left = folderLeft(message, task, engine);
      if (!left || left.id === folderId || !isLeft(left.id)) return [];
      if (areLabels) return [noteOfExchange(message, left, folderId, engine)];
      return [noteOf(message, { folderId }, engine)];
    };
    const ofThreads = threadsOf(task, engine).flatMap(messages =>
      movedWithThread(messages, task, engine),
    );
    return [...ofThreads, ...messagesOf(task, engine)].flatMap(noteMove);
  },

  changeLocally: showWishes,

  async changeServer(task, formerNotes, engine, isRepeat) {
    await knowFolders(engine);
    const notes = asKnownNow(formerNotes, engine);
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
        if (!(error instanceof ServerRefusal) || error.isPassing) throw error;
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

/** The folder in view, where the message lies in it. undefined when it is to stay where it is. */
function folderLeft(
  message: MessageJSON,
  { folder: target, previousFolder, isPreviousGuessed, source }: ChangeFolderTask,
  engine: Engine,
): FolderReference | undefined {
  const { folders } = engine;
  const inView = !isPreviousGuessed && previousFolder && folders.current(previousFolder.id);
  const left = foldersOf(message).find(({ id }) => inView && id === inView.id);
  // Somebody has filed it since the rule has found it.
  if (!left && inView && source === 'Mail Rules') return undefined;
  if (left) return left;
  // Archived already, it would only lose what the person has filed it under.
  const isFiled = isOwnFolder(message.folder) || message.folder.role === 'important';
  const isArchiving = folders.areLabels && findNamedFolder(engine, target).role === 'all';
  return isArchiving && isFiled ? undefined : message.folder;
}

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

/**
 * What is to be out of the way, or comes back from there, is what lies in the folder in view, and nothing else.
 * In a search, say, there is none: then what was filed stays, and so does sent mail, unless nothing else is there
 * to move. Other moves take all that shows of the conversation. Spam and deleted mail are shown apart from the
 * rest, and so they are moved; drafts stay where the composer finds them.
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
  const sparesOthers = isOutOfTheWay(findNamedFolder(engine, target)) || list?.role === 'snoozed';
  if (sparesOthers && list && !isPreviousGuessed) {
    const there = mail.filter(message => liesIn(message, list));
    // At Gmail a new answer lies among all mail, too. Whoever tidies up there has archived mail in mind.
    const archived = there.filter(({ folder }) => folder.role !== 'inbox');
    return list.role === 'all' && archived.length > 0 ? archived : there;
  }
  const shown = mail.filter(({ folder }) =>
    list && isShownApart(list) ? folder.role === list.role : !isShownApart(folder),
  );
  const seen = shown.length > 0 ? shown : mail;
  const received = seen.filter(({ folder }) => folder.role !== 'sent');
  const moving = list?.role === 'sent' || received.length === 0 ? seen : received;
  if (!sparesOthers) return moving;
  const others = moving.filter(({ folder }) => !isOwnFolder(folder));
  // Guessed in another folder, there was something else a moment ago, and another program has taken it away.
  const wasElsewhere = list && !isOwnFolder(list) && !moving.some(message => liesIn(message, list));
  return wasElsewhere || others.length > 0 ? others : moving;
}

function liesIn(message: MessageJSON, { id }: Pick<FolderReference, 'id'>): boolean {
  return foldersOf(message).some(folder => folder.id === id);
}

/** Made by the person, to file mail in it. */
function isOwnFolder({ role }: Pick<FolderReference, 'role'>): boolean {
  return !role;
}
