import type { Engine } from '../engine';
import type { MessageJSON } from '../model-json';
import {
  dropWishes,
  inTheirFolders,
  messagesOf,
  noteOf,
  notesOfUndo,
  showWishes,
  threadsOf,
  type MailTask,
  type MessageNote,
} from './message-notes';
import type { TaskWork } from './task-work';

/** Which mark of a message a task changes, and the server's flag for it. */
interface Mark {
  readonly name: 'unread' | 'starred';
  readonly flag: '\\Seen' | '\\Flagged';
  /** The value of the mark for which the server has the flag. */
  readonly whenFlagged: boolean;
  /** Which messages of a conversation get the new value. */
  meantIn(messages: readonly MessageJSON[], value: boolean, engine: Engine): readonly MessageJSON[];
}

type FlagTask = MailTask & { readonly [Name in Mark['name']]?: boolean };

/** How a task is done that marks conversations or messages. */
export function changeFlag({
  name,
  flag,
  whenFlagged,
  meantIn,
}: Mark): TaskWork<FlagTask, MessageNote[]> {
  return {
    lane: 'mail',

    prepare(task, engine) {
      const value = task[name] === true;
      const undone = notesOfUndo(task, engine, before => ({ [name]: before[name] }));
      if (undone) return undone;
      const ofThreads = threadsOf(task, engine).flatMap(messages =>
        meantIn(messages, value, engine),
      );
      return [...ofThreads, ...messagesOf(task, engine)]
        .filter(message => message[name] !== value)
        .map(message => noteOf(message, { [name]: value }, engine));
    },

    changeLocally: showWishes,

    async changeServer(task, notes, engine) {
      const value = task[name] === true;
      await inTheirFolders(notes, engine, async (open, placesThere) => {
        const uids = placesThere.map(({ uid }) => uid);
        if (value === whenFlagged) await open.addFlags(uids, [flag]);
        else await open.removeFlags(uids, [flag]);
        engine.store.change('now', change => {
          for (const place of placesThere) engine.places.put(change, { ...place, [name]: value });
        });
      });
    },

    settle: dropWishes,
  };
}
