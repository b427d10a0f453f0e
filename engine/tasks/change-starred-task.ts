import { changeFlag } from './change-flag';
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
import type { TaskWork } from './task-work';

interface ChangeStarredTask extends MailTask {
  readonly starred: boolean;
}

/** Stars the newest message of a conversation, or takes the stars from all. */
export const changeStarredTask: TaskWork<ChangeStarredTask, MessageNote[]> = {
  lane: 'mail',

  prepare(task, engine) {
    const { starred } = task;
    const undone = notesOfUndo(task, engine, before => ({ starred: before.starred }));
    if (undone) return undone;
    const ofThreads = threadsOf(task, engine).flatMap(messages =>
      starred ? messages.slice(-1) : messages,
    );
    return [...ofThreads, ...messagesOf(task, engine)]
      .filter(message => message.starred !== starred)
      .map(message => noteOf(message, { starred }, engine));
  },

  changeLocally: showWishes,

  async changeServer({ starred }, notes, engine) {
    await changeFlag(notes, engine, '\\Flagged', starred);
  },

  settle: dropWishes,
};
