/** The thread of `ThreadedSession`: logs in by itself, and does what it is asked, one thing at a time. */
import { parentPort, workerData } from 'node:worker_threads';
import type { ServerLogin } from '../account';
import { describeError, type LogWriter } from '../log';
import { ImapSession } from './imap-session';
import { AnswersAhead } from './answers-ahead';
import type { FoundSource, ListedMessage, OpenFolder, WantedPart } from './open-folder';
import { ServerRefusal } from './server-refusal';

export interface ReadingThreadData {
  readonly login: ServerLogin;
  readonly name: string;
  readonly verbose: boolean;
}

/** What is known of an open folder without asking. */
export type FolderStand = Pick<OpenFolder, 'uidValidity' | 'uidNext' | 'exists' | 'highestModseq'>;

/**
 * Several questions can be under way at once and their answers may overtake one another, so each
 * answer carries the `id` of its question.
 */
export interface Question {
  readonly id: number;
  readonly command: keyof Commands;
  readonly args: readonly unknown[];
}

/** An error, which would lose most of itself on the way to another thread. */
export interface Failure {
  readonly message: string;
  /**
   * An error copied to another thread loses its class, so these fields are what tells a refusal
   * from any other failure.
   */
  readonly refusal?: Pick<ServerRefusal, 'what' | 'response' | 'serverResponseCode'>;
  /** What the library tells of its cause. */
  readonly details: Readonly<Record<string, unknown>>;
}

/**
 * Told apart by which property is there. Answers carry `isOpen` because the other thread cannot
 * look at the session itself.
 */
export type ThreadMessage =
  | { readonly log: string }
  | { readonly isClosed: true }
  | { readonly id: number; readonly isOpen: boolean; readonly value: unknown }
  | { readonly id: number; readonly isOpen: boolean; readonly failure: Failure };

const port = parentPort!;
const tell = (message: ThreadMessage) => port.postMessage(message);

const log: LogWriter = {
  write: (text, error) =>
    tell({ log: error === undefined ? text : `${text}: ${describeError(error)}` }),
};

/**
 * Not set until `logIn` has succeeded. A command that needs it earlier throws, and its question is
 * answered with that failure.
 */
let session: ImapSession;
/**
 * Replaced before `enter` waits for anything, so a question that arrives after it gets the new
 * folder and not the last one.
 */
let folder: Promise<OpenFolder>;
let leaveFolder: () => void = () => undefined;
const listings = new AnswersAhead<ListedMessage>();
const allSources = new AnswersAhead<FoundSource>();

const commands = {
  async logIn() {
    const { login, name, verbose } = workerData as ReadingThreadData;
    session = await ImapSession.open(login, { log, name, verbose });
    session.whenClosed(() => tell({ isClosed: true }));
  },
  proveAlive: () => session.proveAlive(),
  traffic: () => session.traffic(),
  /** The folder stays open until another is entered. Whatever is asked next waits for it. */
  async enter(path: string): Promise<FolderStand> {
    const leaveLastOne = leaveFolder;
    // Answers fetched ahead still come from the last folder, so it is not left before both have
    // settled.
    void Promise.all([listings.whenHere(), allSources.whenHere()]).then(leaveLastOne);
    folder = new Promise((resolve, reject) => {
      // Hands out the folder and then stays pending, so that `inFolder` takes its work as
      // unfinished until the next `enter` calls `leave`.
      const stay = (open: OpenFolder) => {
        resolve(open);
        return new Promise<void>(leave => (leaveFolder = leave));
      };
      // When the folder cannot be opened, `enter` and the commands waiting for `folder` fail with
      // this error. Once it is open, a later rejection changes nothing here.
      session.inFolder(path, stay).catch(reject);
    });
    const { uidValidity, uidNext, exists, highestModseq } = await folder;
    return { uidValidity, uidNext, exists, highestModseq };
  },
  uids: async () => (await folder).uids(),
  uidsFrom: async (uid: number) => (await folder).uidsFrom(uid),
  async listed(uids: readonly number[], next: readonly number[] = []) {
    const open = await folder;
    return listings.get(open, uids, next, some => open.listed(some));
  },
  structures: async (uids: readonly number[]) => (await folder).structures(uids),
  parts: async (uids: readonly number[], parts: readonly WantedPart[]) =>
    all((await folder).parts(uids, parts)),
  async smallSources(uids: readonly number[], largest: number, next: readonly number[] = []) {
    const open = await folder;
    return allSources.get(open, uids, next, async some =>
      withSharedSources(await all(open.smallSources(some, largest))),
    );
  },
};

export type Commands = typeof commands;

port.on('message', async ({ id, command, args }: Question) => {
  const run = commands[command] as (...args: readonly unknown[]) => Promise<unknown>;
  // Asked after the work, which may have opened or lost the session. Before `logIn` there is none,
  // and that counts as closed.
  const isOpen = () => session?.isOpen ?? false;
  try {
    const value = await run(...args);
    // A value that cannot be copied to another thread makes this throw, and the question is then
    // answered with a failure.
    tell({ id, isOpen: isOpen(), value });
  } catch (error) {
    tell({ id, isOpen: isOpen(), failure: failureOf(error) });
  }
});

/**
 * A generator cannot cross to another thread, so its items are gathered first. If it fails
 * halfway, the items found so far are dropped.
 */
async function all<Item>(items: AsyncIterable<Item>): Promise<Item[]> {
  const found: Item[] = [];
  for await (const item of items) found.push(item);
  return found;
}

/**
 * Whole messages go through the main thread to the one that reads them. They lie in memory that all threads
 * share, or each would have to copy them.
 */
function withSharedSources(found: readonly FoundSource[]): FoundSource[] {
  const length = found.reduce((sum, { source }) => sum + source.length, 0);
  const shared = Buffer.from(new SharedArrayBuffer(length));
  let end = 0;
  return found.map(message => {
    // The first argument is evaluated before `end` moves on: messages of 100 and 50 bytes get 0 to
    // 100 and 100 to 150.
    const source = shared.subarray(end, (end += message.source.length));
    source.set(message.source);
    return { ...message, source };
  });
}

function failureOf(error: unknown): Failure {
  if (!(error instanceof Error)) return { message: String(error), details: {} };
  const { message } = error;
  if (error instanceof ServerRefusal) {
    const { what, response, serverResponseCode } = error;
    return { message, refusal: { what, response, serverResponseCode }, details: {} };
  }
  // A function among the properties would make `postMessage` throw, and nested objects are left
  // out too. An error with a text as `code` and an object as `response` keeps just the `code`.
  const isPlain = ([, value]: readonly [string, unknown]) =>
    ['string', 'number', 'boolean'].includes(typeof value);
  return { message, details: Object.fromEntries(Object.entries(error).filter(isPlain)) };
}
