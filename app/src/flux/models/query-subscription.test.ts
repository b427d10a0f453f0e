/*
 * Runs live queries against a test database and checks both what they deliver and how many
 * statements that costs. A live query hears of a change when a case hands it the record that
 * persist() or unpersist() returned; writes whose record is dropped serve to place rows it does
 * not know of. Reads finish later, so their results are looked at after answers(). Where
 * statements are counted from zero, the set-up has emptied the log first.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ModelDatabase } from '../../../../testing/model-database';
import { installHub } from '../../global/hub';
import { announcement } from '../announcement';
import { Contact } from './contact';
import { Folder } from './folder';
import { Message } from './message';
import { MutableQuerySubscription } from './mutable-query-subscription';
import { ModelQuery } from './query';
import type { QueryResultSet } from './query-result-set';
import { QuerySubscription } from './query-subscription';
import { Thread } from './thread';
import { UnreadQuerySubscription } from './unread-query-subscription';

const inbox = new Folder({ id: 'inbox' });
const archive = new Folder({ id: 'archive' });
const { categories, unread } = Thread.attributes;

let database: ModelDatabase;
beforeEach(() => void (database = new ModelDatabase()));
afterEach(() => {
  database.close();
  vi.restoreAllMocks();
});

/** A thread in the inbox; the higher the age, the further down it stands. */
function threadOf(name: string, age: number, data: object = {}): Thread {
  // One second for each step of age, so 0 stands above 1, and -1 above both. The data comes last
  // and may override the members before it.
  return new Thread({
    id: name,
    folders: [inbox],
    unread: true,
    inAllMail: true,
    lastMessageReceivedTimestamp: new Date(1e12 - age * 1000),
    ...data,
  });
}

const inboxQuery = () => new ModelQuery(Thread, database).where(categories.contains('inbox'));
const answers = () => new Promise(resolve => setTimeout(resolve, 2));

/** Subscribes, and keeps what is delivered as ids: "a b c". */
function follow(subscription: QuerySubscription<Thread, any>): string[] {
  const deliveries: string[] = [];
  // If the subscription already holds a result, the callback runs within addCallback(), so the
  // first entry may be there before follow() returns.
  subscription.addCallback(result => {
    const ids = Array.isArray(result) ? result.map(thread => thread.id) : result.ids();
    deliveries.push(ids.join(' '));
  });
  return deliveries;
}

describe('a live query', () => {
  let live: QuerySubscription<Thread>;
  let deliveries: string[];
  beforeEach(async () => {
    database.persist(threadOf('a', 1), threadOf('b', 2), threadOf('c', 3));
    live = new QuerySubscription(inboxQuery().limit(3));
    deliveries = follow(live);
    await answers();
    expect(deliveries).toEqual(['a b c']);
    database.log.length = 0;
  });

  it('folds a change that moves nothing without reading', () => {
    // Neither the folder nor the date differs, so the rows stay in place and the new model is
    // delivered at once, without a wait.
    live.applyChangeRecord(database.persist(threadOf('b', 2, { unread: false })));
    expect(deliveries).toEqual(['a b c', 'a b c']);
    let threads: Thread[] = [];
    live.addCallback(result => (threads = result));
    expect(threads[1]!.unread).toBe(false);
    expect(database.log).toEqual([]);
  });

  // The changes are functions, since the table is built before a database exists. A new or moved
  // thread brings its model in the record, so reading the ids is enough: n at age 0 goes on top,
  // and the limit of three pushes c out.
  it.each<[string, () => ReturnType<ModelDatabase['persist']>, string, number]>([
    ['a new thread', () => database.persist(threadOf('n', 0)), 'n a b', 1],
    ['a thread that moves up', () => database.persist(threadOf('c', 0)), 'c a b', 1],
    [
      'a thread that leaves',
      () => database.persist(threadOf('a', 1, { folders: [archive] })),
      'b c',
      1,
    ],
    ['a deleted thread', () => database.unpersist(threadOf('a', 1)), 'b c', 1],
  ])('reads only the ids again for %s', async (_case, change, result, reads) => {
    live.applyChangeRecord(change());
    await answers();
    expect(deliveries.slice(1)).toEqual([result]);
    expect(database.log).toHaveLength(reads);
    expect(database.log[0]).toMatch(/^SELECT `Thread`.`id` FROM/);
  });

  it('reads the model of a thread that moves into the range', async () => {
    // d lies behind the limit of three, and its record is dropped. Once a is gone the ids read are
    // b c d, and a second read has to fetch the model of d.
    database.persist(threadOf('d', 4));
    live.applyChangeRecord(database.unpersist(threadOf('a', 1)));
    await answers();
    expect(deliveries.slice(1)).toEqual(['b c d']);
    expect(database.log).toHaveLength(2);
  });

  it('has a model in every row, whatever leaves while the next ones are read', async () => {
    database.persist(threadOf('d', 4), threadOf('e', 5), threadOf('f', 6));
    const run = database.run.bind(database);
    let deleted!: ReturnType<ModelDatabase['unpersist']>;
    // b is removed as the second read begins, and d is deleted as the fourth begins, so that no
    // model can be found for its row any more. No delivery may hold such a row: follow() takes the
    // id from each model. The record of the deletion then brings f up as the third.
    vi.spyOn(database, 'run')
      .mockImplementationOnce(run)
      .mockImplementationOnce((...read) => {
        live.optimisticallyRemoveItemsById(['b']);
        return run(...read);
      })
      .mockImplementationOnce(run)
      .mockImplementationOnce((...read) => {
        deleted = database.unpersist(threadOf('d', 4));
        return run(...read);
      });
    live.applyChangeRecord(database.unpersist(threadOf('a', 1)));
    await answers();
    expect(deliveries.slice(1)).toEqual(['c', 'c e']);

    live.applyChangeRecord(deleted);
    await answers();
    expect(deliveries.at(-1)).toBe('c e f');
  });

  it('passes over changes that do not concern it', async () => {
    live.applyChangeRecord(database.persist(new Folder({ id: 'x' })));
    live.applyChangeRecord(database.persist(threadOf('x', 0, { folders: [archive] })));
    live.applyChangeRecord(database.unpersist(threadOf('x', 0)));
    live.applyChangeRecord({ type: 'persist', objectClass: 'Thread', objects: [] });
    // Names a thread that is held, with an age that would move it to the end, yet a record of this
    // type must change nothing.
    live.applyChangeRecord({
      type: 'metadata-expiration',
      objectClass: 'Thread',
      objects: [threadOf('a', 9)],
    });
    await answers();
    expect([deliveries.length, database.log.length]).toEqual([1, 0]);
  });

  it('folds what happens during a read in one go after it', async () => {
    live.applyChangeRecord(database.persist(threadOf('n', 0)));
    // Arrives while the read for n is under way, like the deletion after it. m has age -1 and
    // stands above n; with a gone, the limit of three ends at b.
    live.applyChangeRecord(database.persist(threadOf('m', -1)));
    live.applyChangeRecord(database.unpersist(threadOf('a', 1)));
    await answers();
    expect(deliveries.at(-1)).toBe('m n b');
    expect(database.log.length).toBeLessThanOrEqual(3);
  });

  it('fills the gap that an optimistic removal leaves once the change is known', async () => {
    database.persist(threadOf('d', 4));
    live.optimisticallyRemoveItemsById(['a', 'b', 'c', 'unknown']);
    expect(deliveries.at(-1)).toBe('');
    // The list is empty by now and has not heard of d. The record shows that the three have left
    // the inbox, and d moves up.
    live.applyChangeRecord(
      database.persist(
        ...['a', 'b', 'c'].map((name, i) => threadOf(name, i + 1, { folders: [archive] })),
      ),
    );
    await answers();
    expect(deliveries.at(-1)).toBe('d');
  });

  it('shows none of those in their place that leave with them', async () => {
    database.persist(threadOf('d', 4), threadOf('e', 5));
    // d is not among the three rows held, but it leaves as well. The row that moves up must
    // therefore be e, though the database still has d in the inbox.
    live.optimisticallyRemoveItemsById(['a', 'b', 'c', 'd']);
    await answers();
    expect(deliveries.slice(1)).toEqual(['', 'e']);
  });

  it('keeps a removed thread out while other accounts are quicker to move theirs', async () => {
    live.optimisticallyRemoveItemsById(['a', 'b']);
    // The database still has b in the inbox when the record for a arrives, so a read would find
    // it. b has to stay hidden until its own change comes, and the last check makes sure that it
    // did not flash up in between.
    live.applyChangeRecord(database.persist(threadOf('a', 1, { folders: [archive] })));
    await answers();
    expect(deliveries.at(-1)).toBe('c');
    live.applyChangeRecord(database.persist(threadOf('b', 2, { folders: [archive] })));
    await answers();
    expect(deliveries.at(-1)).toBe('c');
    expect(deliveries).not.toContain('b c');
  });

  it('brings a thread back when the task that removed it has failed', async () => {
    live.optimisticallyRemoveItemsById(['a']);
    expect(deliveries.at(-1)).toBe('b c');
    // This record still has the thread in the inbox, and that outweighs the earlier removal.
    live.applyChangeRecord(database.persist(threadOf('a', 1)));
    await answers();
    expect(deliveries.at(-1)).toBe('a b c');
  });

  it('tells all callbacks although one fails', async () => {
    const error = vi.spyOn(console, 'error').mockReturnValue();
    const fails = () => {
      throw new Error('broken view');
    };
    live.addCallback(fails);
    // Added after the failing callback, so it would get nothing if that error ended the round. Its
    // first entry is the held result, delivered on being added.
    const later = follow(live);
    live.applyChangeRecord(database.persist(threadOf('n', 0)));
    await answers();
    live.applyChangeRecord(database.persist(threadOf('m', -1)));
    await answers();
    expect(later).toEqual(['a b c', 'n a b', 'm n a']);
    expect(error).toHaveBeenCalled();
  });
});

describe('beginning', () => {
  it('starts with the models that the caller knows, without reading', async () => {
    const initialModels = [threadOf('b', 2), threadOf('a', 1)];
    const live = new QuerySubscription(inboxQuery(), { initialModels });
    // b is older and would come second in a read, but the caller's order stands.
    expect(follow(live)).toEqual(['b a']);
    await answers();
    expect(database.log).toEqual([]);
  });

  it('delivers one model or null for a query of one', async () => {
    database.persist(threadOf('a', 1));
    const live = new QuerySubscription<Thread, Thread | null>(inboxQuery().one());
    const results: (Thread | null)[] = [];
    live.addCallback(thread => results.push(thread));
    await answers();
    live.applyChangeRecord(database.unpersist(threadOf('a', 1)));
    await answers();
    expect(results.map(thread => thread?.id)).toEqual(['a', undefined]);
  });

  it('answers with nothing when the first read fails, and stays alive', async () => {
    const error = vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(database, 'run').mockRejectedValueOnce(new Error('disk error'));
    const live = new QuerySubscription(inboxQuery());
    const deliveries = follow(live);
    await answers();
    live.applyChangeRecord(database.persist(threadOf('a', 1)));
    await answers();
    // The failed read counts as an empty answer, so the callback is not left waiting, and the
    // later change leads to a read that succeeds.
    expect(deliveries).toEqual(['', 'a']);
    expect(error).toHaveBeenCalledWith(
      '[query-subscription] query failed: disk error',
      live.query()!.sql(),
    );
  });

  it('reads again by itself what could not be read', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    database.persist(threadOf('a', 1));
    // Faked before the live query is made, so that its retry runs on the fake clock. The retry
    // falls within the first two seconds, and a further minute brings no third run, since a
    // success ends the retries.
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    const run = vi.spyOn(database, 'run').mockRejectedValueOnce(new Error('database is locked'));
    const live = new QuerySubscription(inboxQuery());
    const deliveries = follow(live);
    await vi.advanceTimersByTimeAsync(2000);
    expect(deliveries).toEqual(['', 'a']);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(run).toHaveBeenCalledTimes(2);
    vi.useRealTimers();
  });

  it('refuses counts and callbacks that are none', () => {
    expect(() => new QuerySubscription(inboxQuery().count())).toThrow(
      'QuerySubscription::constructor - You cannot listen to count queries.',
    );
    expect(() => new QuerySubscription().addCallback(5 as never)).toThrow(
      'QuerySubscription:addCallback - expects a function, received 5',
    );
  });

  it('asks the database about every change of a search', async () => {
    const query = new ModelQuery(Thread, database).search('lunch');
    const live = new QuerySubscription(query);
    await answers();
    // The threads have no subject of their own; whether one matches stands in ThreadSearch, where
    // a alone gets an entry. The record cannot tell that, so the database has to be asked, and b
    // stays out.
    database.sqlite.exec("INSERT INTO ThreadSearch (content_id, subject) VALUES ('a', 'Lunch')");
    live.applyChangeRecord(database.persist(threadOf('a', 1), threadOf('b', 1)));
    await answers();
    expect(follow(live)).toEqual(['a']);
  });
});

describe('paging', () => {
  let list: MutableQuerySubscription<Thread, QueryResultSet<Thread>>;
  let sets: QueryResultSet<Thread>[];
  beforeEach(async () => {
    database.persist(
      ...Array.from({ length: 500 }, (_nothing, i) => threadOf(`t${i}`, i, { unread: i % 2 > 0 })),
    );
    list = new MutableQuerySubscription(inboxQuery().limit(0), { emitResultSet: true });
    sets = [];
    list.addCallback(set => sets.push(set));
    await answers();
    list.replaceRange({ start: 0, end: 30 });
    await answers();
    // The limit of 0 gives an empty set first. The request for 30 rows is then widened to 200, so
    // that short scrolls need no read.
    expect(sets.map(set => set.count())).toEqual([0, 200]);
    database.log.length = 0;
  });

  it('reads only the rows that are missing, and drops those out of sight', async () => {
    list.replaceRange({ start: 150, end: 180 });
    await answers();
    expect(database.log).toHaveLength(1);
    // The window moves from rows 0-200 to 50-250: the 150 shared rows stay, 50 are read from
    // position 200 on, and the first 50 are dropped.
    expect(database.log[0]).toContain('LIMIT 50 OFFSET 200');
    const set = sets.at(-1)!;
    expect([set.range().start, set.count(), set.modelAtOffset(249)!.id]).toEqual([50, 200, 't249']);

    list.replaceRange({ start: 160, end: 190 });
    expect(database.log).toHaveLength(1);
  });

  it('reads again when a change may lie above the rows in sight', async () => {
    list.replaceRange({ start: 300, end: 330 });
    await answers();
    // The new thread lands above the window and pushes its rows down by one, so position 200 goes
    // from t200 to t199. No row held is named in the record, yet all have moved. The deletion
    // moves them back.
    list.applyChangeRecord(database.persist(threadOf('new', -1)));
    await answers();
    expect(sets.at(-1)!.modelAtOffset(200)!.id).toBe('t199');
    list.applyChangeRecord(database.unpersist(threadOf('new', -1)));
    await answers();
    expect(sets.at(-1)!.modelAtOffset(200)!.id).toBe('t200');
  });

  it('still makes room for a new thread when the list is scrolled at the same moment', async () => {
    list.applyChangeRecord(database.persist(threadOf('new', -1)));
    list.replaceRange({ start: 150, end: 180 });
    await answers();
    const set = sets.at(-1)!;
    // After the change, positions 200 to 249 hold t199 to t248. Laid behind rows from before it,
    // they would show t199 twice and leave t50 at position 50.
    expect([set.modelAtOffset(50)!.id, set.modelAtOffset(249)!.id]).toEqual(['t49', 't248']);
  });

  it('begins anew with another question, and drops an answer that comes too late', async () => {
    list.replaceRange({ start: 300, end: 330 });
    const unreadQuery = inboxQuery().where(unread.equal(true)).limit(5).offset(0);
    list.replaceQuery(unreadQuery);
    await answers();
    // Two sets come from the set-up and one from the new query, whose own limit of 5 holds; a late
    // answer for the rows around 300 would have made four. The odd numbers are the unread threads.
    expect(sets).toHaveLength(3);
    expect(sets[2]!.ids()).toEqual(['t1', 't3', 't5', 't7', 't9']);
    expect(sets[2]!.query()!.sql()).toBe(unreadQuery.sql());
  });
});

it('reads the texts of new rows, which changes leave out', async () => {
  const drafts = new ModelQuery(Message, database).include(Message.attributes.body).limit(5);
  const live = new QuerySubscription(drafts);
  let bodies: unknown[] = [];
  live.addCallback(result => (bodies = result.map(({ body }) => body)));
  await answers();
  const draft = { id: 'a', headerMessageId: 'a', draft: true };
  const change = database.persist(new Message({ ...draft, body: 'Dear Maya' }));
  // The record is passed on with a message that has no body, so the text has to come from the
  // database.
  live.applyChangeRecord({ ...change, objects: [new Message(draft)] });
  await answers();
  expect(bodies).toEqual(['Dear Maya']);
});

it('reads new rows without what the question leaves out', async () => {
  const { info } = Contact.attributes;
  const contacts = [
    new Contact({ id: 'a', info: {} }),
    new Contact({ id: 'b', info: {} }),
  ] as const;
  const live = new QuerySubscription(new ModelQuery(Contact, database).without(info));
  let infos: unknown[] = [];
  live.addCallback(result => (infos = result.map(contact => contact.info)));
  await answers();
  // This record is dropped, so a has to be read once b is announced. That read must leave out info
  // just as the query does, or the stored object would show up.
  database.persist(contacts[0]);
  const change = database.persist(contacts[1]);
  live.applyChangeRecord({ ...change, objects: [new Contact({ id: 'b' })] });
  await answers();
  expect(infos).toEqual([undefined, undefined]);
});

it('keeps threads in the unread list that were just read there', async () => {
  const changed = announcement<[]>();
  const RecentlyReadStore = { ids: [] as string[], listen: changed.listen };
  // The list is given folder ids and no database, so the hub must be in place before it is made.
  installHub({ DatabaseStore: database, RecentlyReadStore } as never);
  database.persist(
    threadOf('a', 1, { folders: [inbox, archive] }),
    threadOf('b', 2, { unread: false }),
    threadOf('c', 3),
  );
  const list = new UnreadQuerySubscription(['inbox', 'archive']);
  const deliveries = follow(list);
  list.replaceRange({ start: 0, end: 30 });
  await answers();
  expect(deliveries).toEqual(['a c']);

  // a is named as recently read before its change arrives, so it stays although it is no longer
  // unread, while b was read without being named and does not come in. a also lies in both folders
  // and has to appear once.
  RecentlyReadStore.ids = ['a'];
  changed();
  const read = threadOf('a', 1, { folders: [inbox, archive], unread: false });
  list.applyChangeRecord(database.persist(read));
  list.applyChangeRecord(database.persist(threadOf('d', 4)));
  await answers();
  expect(deliveries.at(-1)).toBe('a c d');
});
