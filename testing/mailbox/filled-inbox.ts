/*
 * Fills a client's database with a numbered inbox, writing the folder first and then threads and
 * messages in batches. Whatever varies between conversations, apart from the dates, follows from
 * the number, so a test can tell from "thread20" what it contains.
 */
import { Contact } from '../../app/src/flux/models/contact';
import { File } from '../../app/src/flux/models/file';
import { Folder } from '../../app/src/flux/models/folder';
import { Message } from '../../app/src/flux/models/message';
import { Thread } from '../../app/src/flux/models/thread';
import { newClientDatabase } from '../client-database';

const SNIPPET = 'The minutes of our last meeting are attached. See you on Thursday at nine.';
const accountId = 'a';
const inbox = new Folder({ id: 'inbox', accountId, role: 'inbox', path: 'INBOX' });
/**
 * Limits how many conversations are built and held at once.
 */
const BATCH = 1000;

/**
 * Puts conversations of one to three messages into the database of a client that has not started yet,
 * as if the account of `CONFIG_WITH_ACCOUNT` had been read long ago. "thread0" is the oldest.
 */
export function fillInbox(configDir: string, count: number): void {
  const database = newClientDatabase(configDir);
  database.persist(inbox);
  for (let first = 0; first < count; first += BATCH) {
    const length = Math.min(BATCH, count - first);
    // Conversations lie ten minutes apart: the newest is ten minutes old, and "thread0" is `count`
    // times ten minutes old.
    const mail = Array.from({ length }, (_conversation, i) =>
      conversation(first + i, new Date(Date.now() - (count - first - i) * 600_000)),
    );
    database.persist(...mail.map(({ thread }) => thread));
    database.persist(...mail.flatMap(({ messages }) => messages));
  }
  database.close();
}

/**
 * Number 20, for example, has three messages (20 % 3 is 2), is unread and has a file, but no star.
 * People repeat after 997 conversations.
 */
function conversation(number: number, date: Date) {
  const id = `thread${number}`;
  const person = new Contact({ name: `Person ${number % 997}`, email: `p${number % 997}@a.org` });
  const subject = `Conversation ${number}`;
  const files = number % 5 === 0 ? [new File({ id: `f${number}`, filename: 'Plan.pdf' })] : [];
  // Shared by the thread and its messages, so that the list and the opened conversation agree
  // about subject, snippet and unread state.
  const common = { accountId, subject, snippet: SNIPPET, unread: number % 4 === 0, version: 1 };
  const messages = Array.from(
    { length: 1 + (number % 3) },
    (_message, i) =>
      new Message({
        ...common,
        id: `message${number}-${i}`,
        threadId: id,
        date,
        from: [person],
        to: [new Contact({ name: 'Ann', email: 'ann@example.com' })],
        files: i === 0 ? files : [],
        folder: inbox,
      }),
  );
  // The thread repeats what its messages hold: its attachment count, participants and dates must
  // match the values given to them above.
  const thread = new Thread({
    ...common,
    id,
    starred: number % 50 === 0,
    inAllMail: true,
    folders: [inbox],
    labels: [],
    attachmentCount: files.length,
    participants: [person],
    firstMessageTimestamp: date,
    lastMessageReceivedTimestamp: date,
    lastMessageSentTimestamp: date,
  });
  return { thread, messages };
}
