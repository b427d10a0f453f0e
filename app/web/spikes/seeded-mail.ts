/** A few conversations, in the form in which the service sends mail. */
import type { Folder, Thread } from 'quenby-exports';
import type { ModelJSON } from '../../src/flux/models/utils/model-json';
import type { Delta } from '../../src/flux/models/engine-protocol';
import type { ExportsHub } from '../../src/global/hub';

/**
 * The id is shared by this account and by the folder, contacts, threads and messages below, which
 * ties the mail to the account once it is installed.
 */
export const SEEDED_ACCOUNT = { id: 'acct-1', emailAddress: 'you@example.com', name: 'You' };

const accountId = SEEDED_ACCOUNT.id;
const HOUR_S = 3600;

interface Texts {
  readonly snippet: string;
  readonly body: string;
}

/**
 * One delta carries models of a single class, so a conversation needs one for its thread and
 * another for its message.
 */
export const persist = (modelClass: string, modelJSONs: readonly ModelJSON[]): Delta => ({
  type: 'persist',
  modelClass,
  modelJSONs,
});

/** Made with the real models, so that the lines have the shape that the writer knows. */
export class SeededMail {
  readonly inbox: Folder;
  /**
   * In whole seconds and read once per instance, so that the distances between conversations stay
   * exact however long it takes to make them.
   */
  private readonly now = Math.floor(Date.now() / 1000);

  constructor(private readonly exports: ExportsHub) {
    const { Folder } = exports;
    // This one folder is put on every thread made here. It has to be sent along with them, or they
    // would name a folder that the replica does not have.
    this.inbox = new Folder({ id: 'f-inbox-1', accountId, role: 'inbox', path: 'INBOX' });
  }

  /** @param hoursAgo the newest has 0 */
  thread(number: number, subject: string, hoursAgo: number, { snippet, body }: Texts) {
    const { Contact, Message, Thread } = this.exports;
    // Counted in seconds, then turned into the milliseconds that Date wants: hoursAgo = 2 takes
    // 7,200 seconds off.
    const stamp = new Date((this.now - HOUR_S * hoursAgo) * 1000);
    const team = new Contact({ accountId, name: 'Kestova', email: 'team@kestova.example' });
    const you = new Contact({ accountId, name: 'You', email: SEEDED_ACCOUNT.emailAddress });
    // Used for both models, so that thread and message cannot disagree. Just conversation number 1
    // is unread.
    const common = { accountId, subject, snippet, unread: number === 1 };
    const thread: Thread = new Thread({
      ...common,
      id: `t-${number}`,
      starred: false,
      participants: [team],
      folders: [this.inbox],
      inAllMail: true,
      firstMessageTimestamp: stamp,
      lastMessageReceivedTimestamp: stamp,
      lastMessageSentTimestamp: stamp,
    });
    // The thread has this one message, linked by threadId. That is why the first, last received
    // and last sent times of the thread can all be the date of the message.
    const message = new Message({
      ...common,
      id: `m-${number}`,
      threadId: thread.id,
      headerMessageId: `<${thread.id}@mail.example.com>`,
      from: [team],
      to: [you],
      date: stamp,
      body,
    });
    return { thread: thread.toJSON(), message: message.toJSON() };
  }
}
