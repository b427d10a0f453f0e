import { isSentBy } from '../message';
import type { MessageJSON } from '../model-json';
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

interface ChangeUnreadTask extends MailTask {
  readonly unread: boolean;
}

/** Marks conversations or messages as read or unread. */
export const changeUnreadTask: TaskWork<ChangeUnreadTask, MessageNote[]> = {
  lane: 'mail',

  prepare(task, engine) {
    const { unread } = task;
    const undone = notesOfUndo(task, engine, before => ({ unread: before.unread }));
    if (undone) return undone;
    const ofThreads = threadsOf(task, engine).flatMap(messages =>
      unread ? newestReceived(messages, engine.account.ownAddresses) : messages,
    );
    return [...ofThreads, ...messagesOf(task, engine)]
      .filter(message => message.unread !== unread)
      .map(message => noteOf(message, { unread }, engine));
  },

  changeLocally: showWishes,

  async changeServer({ unread }, notes, engine) {
    await changeFlag(notes, engine, '\\Seen', !unread);
  },

  settle: dropWishes,
};

/** A whole conversation marked unread would lose the place where the person had stopped reading. */
function newestReceived(
  messages: readonly MessageJSON[],
  ownAddresses: readonly string[],
): MessageJSON[] {
  const mail = messages.filter(message => !message.draft);
  const newest =
    mail.findLast(message => !isSentBy(ownAddresses, message)) ?? mail[mail.length - 1];
  return newest ? [newest] : [];
}
