import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import type { FolderReference, MessageJSON } from '../model-json';
import {
  dropWishes,
  messagesOf,
  noteOf,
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
    const target = targetOf(task, engine);
    const ofThreads = threadsOf(task, engine).flatMap(messages =>
      movedWithThread(messages, task.previousFolder),
    );
    return [...ofThreads, ...messagesOf(task, engine)]
      .filter(({ folder }) => folder.id !== target.id)
      .map(message => noteOf(message, { folderId: target.id }, engine));
  },

  changeLocally: showWishes,

  async changeServer(task, notes, engine, isRepeat) {
    await moveMessages(notes, targetOf(task, engine), engine, isRepeat);
  },

  settle: dropWishes,
};

function targetOf({ folder }: ChangeFolderTask, { folders }: Engine): FolderReference {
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
