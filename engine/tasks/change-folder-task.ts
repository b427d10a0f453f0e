import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import { groupByFolder } from '../mail/places';
import type { FolderJSON, FolderReference, MessageJSON } from '../model-json';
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
import type { TaskWork } from './task-work';

interface ChangeFolderTask extends MailTask {
  readonly folder: FolderReference;
  readonly previousFolder?: FolderReference;
}

/** Moves conversations or messages into a folder. */
export const changeFolderTask: TaskWork<ChangeFolderTask, MessageNote[]> = {
  lane: 'mail',

  prepare(task, engine) {
    const { id: folderId } = targetOf(task, engine);
    // Each message goes back to where it was; the task names only one of these folders.
    const undone = notesOfUndo(task, engine, before => ({
      folderId: engine.folders.get(before.folderId) ? before.folderId : folderId,
    }));
    if (undone) return undone;
    const ofThreads = threadsOf(task, engine).flatMap(messages =>
      movedWithThread(messages, task.previousFolder),
    );
    return [...ofThreads, ...messagesOf(task, engine)]
      .filter(({ folder }) => folder.id !== folderId)
      .map(message => noteOf(message, { folderId }, engine));
  },

  changeLocally: showWishes,

  async changeServer(task, notes, engine, isRepeat) {
    // With the database its folders are gone too.
    if (engine.folders.all().length === 0) await engine.findMoved();
    const { id } = targetOf(task, engine);
    const wished = notes.map(note => ({ note, folderId: note.wish.folderId ?? id }));
    for (const [folderId, there] of groupByFolder(wished)) {
      const target = engine.folders.get(folderId) ?? targetOf(task, engine);
      await moveMessages(
        there.map(({ note }) => note),
        target,
        engine,
        isRepeat,
      );
    }
  },

  settle: dropWishes,
};

function targetOf({ folder }: ChangeFolderTask, { folders }: Engine): FolderJSON {
  const target = folders.get(folder.id) ?? folders.all().find(({ path }) => path === folder.path);
  if (!target) throw new KeyedError('ErrorNonExistantFolder', 'ErrorNonExistantFolder');
  return target;
}

/**
 * Drafts stay where the composer finds them, and sent mail stays in Sent, unless that is what the
 * person is looking at or nothing else is there to move.
 */
function movedWithThread(
  messages: readonly MessageJSON[],
  previousFolder: FolderReference | undefined,
): readonly MessageJSON[] {
  const mail = messages.filter(message => !message.draft);
  const received = mail.filter(({ folder }) => folder.role !== 'sent');
  return previousFolder?.role === 'sent' || received.length === 0 ? mail : received;
}
