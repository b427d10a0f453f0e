/**
 * Lists of mail over 100,000 conversations: how long the first page takes, and what one change
 * costs. Prints a JSON line per measurement, in milliseconds (the median of several runs).
 */
import { Contact } from '../../app/src/flux/models/contact';
import { Folder } from '../../app/src/flux/models/folder';
import { ModelQuery } from '../../app/src/flux/models/query';
import { QuerySubscription } from '../../app/src/flux/models/query-subscription';
import { Thread } from '../../app/src/flux/models/thread';
import { ModelDatabase } from '../model-database';

const THREADS = 100_000;
const ACCOUNTS = 3;
const FOLDERS = ['inbox', 'archive', 'sent', 'lists', 'trash'];
/**
 * Has to be even, because `median` takes half of it as an index.
 */
const RUNS = 50;

/**
 * First by account, then in the order of `FOLDERS`: `folders[1][0]` is the inbox of account 1,
 * with the id `inbox1`.
 */
const folders = Array.from({ length: ACCOUNTS }, (_account, account) =>
  FOLDERS.map(role => new Folder({ id: `${role}${account}`, role, path: role })),
);

/** Newer threads have higher numbers. One in ten lies in two folders. */
function threadOf(number: number, data: object = {}): Thread {
  const account = number % ACCOUNTS;
  const own = folders[account]!;
  // Steps through the folders as 0, 2, 4, 1, 3, so each gets a fifth of the threads. Multiples of
  // ten always give 0, hence the threads in two folders lie in an inbox and the archive beside it,
  // never in the trash. Thread 10, for one, lies in `inbox1` and `archive1`.
  const first = (number * 7) % FOLDERS.length;
  // Ten minutes lie between two neighbours. The sum is in seconds, and `Date` wants milliseconds.
  const date = new Date((1_600_000_000 + number * 600) * 1000);
  return new Thread({
    id: `thread${number}`,
    accountId: `account${account}`,
    version: 1,
    subject: `Conversation ${number}`,
    snippet: 'The minutes of our last meeting are attached. See you on Thursday at nine. '.repeat(
      2,
    ),
    unread: number % 4 === 0,
    starred: number % 50 === 0,
    inAllMail: first !== 4,
    folders: number % 10 === 0 ? [own[first], own[(first + 1) % 5]] : [own[first]],
    labels: [],
    attachmentCount: 0,
    participants: [0, 1, 2].map(
      i => new Contact({ name: `Person ${number + i}`, email: `person${number + i}@example.org` }),
    ),
    firstMessageTimestamp: date,
    lastMessageReceivedTimestamp: date,
    lastMessageSentTimestamp: date,
    ...data,
  });
}

const database = new ModelDatabase();
// Stores the threads in 100 portions of 1,000, so that they needn't all exist as models at once.
for (let start = 0; start < THREADS; start += 1000) {
  database.persist(...Array.from({ length: 1000 }, (_thread, i) => threadOf(start + i)));
}

const { categories, inAllMail, unread } = Thread.attributes;
const inboxes = folders.map(([inbox]) => inbox!.id);
const firstPage = (ids: readonly string[]) =>
  new ModelQuery(Thread, database)
    .where([categories.containsAny(ids), inAllMail.equal(true)])
    .page(0, 30);

const pages = {
  'first page of an inbox': firstPage(inboxes.slice(0, 1)),
  'first page of all inboxes': firstPage(inboxes),
  'first page of unread mail': firstPage(inboxes).where(unread.equal(true)),
  'page 200 of all inboxes': firstPage(inboxes).page(10_000, 10_030),
};
for (const [name, query] of Object.entries(pages)) {
  // Prepared once and outside the measurement. The runs time SQLite and its plain rows, without
  // the making of models that the figure after this loop includes.
  const statement = database.sqlite.prepare(query.sql());
  report(`${name}, SQL`, await median(() => void statement.all()));
}
report('first page of all inboxes, models', await median(() => firstPage(inboxes).run()));

const live = new QuerySubscription(firstPage(inboxes));
let heard = () => {};
// The arrow function looks up `heard` at each call. Passing `heard` itself would keep the empty
// function it holds now, and `next` would never resolve.
live.addCallback(() => heard());
// The list needs its first result before a change can be folded into it.
await next();

const reads = database.log.length;
const newest = (await firstPage(inboxes))[0]!;
/**
 * Changes a copy, so the model that was read keeps its old star.
 */
const change = database.persist(Object.assign(newest.clone(), { starred: true }));
// Reading the newest thread and storing the change may have left entries in the log. Cutting it
// back means that the check below sees only what the subscription itself reads.
database.log.length = reads;
report('one change folded into a list', await median(() => live.applyChangeRecord(change)));
if (database.log.length !== reads) throw new Error('The change was read again, not folded');

/**
 * One number past the stored threads, so it is newer than all of them. The folder is set by hand
 * to an inbox that the list covers.
 */
const moved = database.persist(threadOf(THREADS, { folders: [folders[0]![0]] }));
report(
  'one new thread in a list',
  await median(async () => {
    // Must come before the change is applied: a callback that came at once would otherwise find no
    // one waiting.
    const arrival = next();
    live.applyChangeRecord(moved);
    await arrival;
    // Takes the thread out again, so that the next run adds a new one too. This is part of the
    // measured time.
    live.optimisticallyRemoveItemsById([moved.objects[0]!.id]);
  }),
);
database.close();

/**
 * There is room for one waiter only. A second call before the callback replaces the first, whose
 * promise then stays open.
 */
function next(): Promise<void> {
  return new Promise(resolve => (heard = resolve));
}

/**
 * Awaits whatever `run` returns, so queries that answer at once and those with a promise are
 * measured alike.
 */
async function median(run: () => unknown): Promise<number> {
  const times: number[] = [];
  for (let i = 0; i < RUNS; i++) {
    const start = performance.now();
    await run();
    times.push(performance.now() - start);
  }
  // With 50 runs this is the 26th shortest time, the upper of the two in the middle.
  return times.sort((a, b) => a - b)[RUNS / 2]!;
}

function report(name: string, milliseconds: number): void {
  console.log(JSON.stringify({ name, milliseconds: Number(milliseconds.toFixed(3)) }));
}
