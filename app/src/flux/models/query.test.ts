/*
 * Builds queries over threads, messages and tasks and checks their SQL text, their building rules
 * and the rows they give. One SQLite database serves the first three blocks: the statement and
 * building tests need no rows, and the running tests store theirs before they begin. The last
 * block opens its own database, so that its samples stay apart from those rows. There each
 * condition is judged by SQL and by `matches`, and both must name the same objects.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { ModelDatabase } from '../../../../testing/model-database';
import { Matcher } from '../attributes/matcher';
import { Task } from '../tasks/task';
import { Folder } from './folder';
import { Message } from './message';
import { ModelQuery } from './query';
import { Thread } from './thread';

const { categories, id, inAllMail, pluginMetadata, starred, subject, unread } = Thread.attributes;
const { lastMessageReceivedTimestamp: received } = Thread.attributes;

let database: ModelDatabase;
// `void` keeps the new database from being the hook's return value, since vitest takes a function
// returned here as a cleanup.
beforeAll(() => void (database = new ModelDatabase()));
afterAll(() => database.close());

/**
 * A function, because the builder methods change the query they are called on: one shared query
 * would carry its conditions from test to test.
 */
const threads = () => new ModelQuery(Thread, database);
const messages = () => new ModelQuery(Message, database);

describe('the statement', () => {
  /** The numbers of the join aliases depend on what was built before. */
  const sql = (query: ModelQuery<any, any>) => query.sql().replace(/`M\d+`/g, '`M`');
  // The two blanks before DESC belong to the text, which is compared exactly.
  const newestFirst = ' ORDER BY `Thread`.`lastMessageReceivedTimestamp`  DESC';

  // The join table carries its own copies of `inAllMail` and the timestamp, so filter, order and
  // limit all run in the inner select. The outer ORDER BY is still needed, as `IN` passes no order
  // on.
  it('chooses the page of a folder from the join table alone', () => {
    const query = threads()
      .where([categories.containsAny(['F']), inAllMail.equal(true)])
      .offset(0)
      .limit(200);
    expect(sql(query)).toBe(
      "SELECT `Thread`.`data` FROM `Thread` WHERE `id` IN (SELECT DISTINCT `id` FROM `ThreadCategory` WHERE `ThreadCategory`.`value` IN ('F') AND `ThreadCategory`.`inAllMail` != 0  ORDER BY `ThreadCategory`.`lastMessageReceivedTimestamp`  DESC LIMIT 200 OFFSET 0)" +
        ` ${newestFirst}`,
    );
  });

  it('joins the tables when the join table cannot tell', () => {
    expect(sql(threads().where(pluginMetadata.contains('P')))).toBe(
      `SELECT \`Thread\`.\`data\` FROM \`Thread\` INNER JOIN \`ModelPluginMetadata\` AS \`M\` ON \`M\`.\`id\` = \`Thread\`.\`id\` WHERE \`M\`.\`value\` = 'P' ${newestFirst} `,
    );
    // Each case adds one thing to a limited folder query: another order, a search, a second
    // folder, or a flag. Any one of them is enough to make the statement a join.
    const inFolder = () => threads().where(categories.contains('F')).limit(5);
    for (const query of [
      inFolder().order(subject.ascending()),
      inFolder().search('a'),
      inFolder().where(categories.contains('G')),
      inFolder().where(starred.equal(true)),
    ]) {
      expect(query.sql()).toContain('INNER JOIN `ThreadCategory`');
    }
  });

  it('brings the bodies of messages from their own table', () => {
    // The outer join keeps a message that has no body row, and the marker from IFNULL tells that
    // case from a body that was never asked for.
    const query = messages().where({ threadId: 'T' }).include(Message.attributes.body);
    expect(sql(query)).toBe(
      "SELECT `Message`.`data`, IFNULL(`MessageBody`.`value`, '!NULLVALUE!') AS `body`  FROM `Message` LEFT OUTER JOIN `MessageBody` ON `MessageBody`.`id` = `Message`.`id` WHERE `Message`.`threadId` = 'T'  ORDER BY `Message`.`date`  ASC ",
    );
  });

  // The inner select uses `ThreadCategory` where a join would use `Thread`. A value spelled like
  // the table name must not change with it, or another folder would be looked up.
  it('leaves a value alone that looks like a name of the statement', () => {
    const query = threads()
      .where([categories.contains('`Thread`'), unread.equal(true)])
      .limit(1);
    expect(query.sql()).toContain("`ThreadCategory`.`value` = '`Thread`'");
  });

  it.each([
    [{ headerMessageId: 'M' }, 'MessageHeaderId'],
    [{ threadId: 'T' }, 'MessageThread'],
    [{ draft: true }, 'MessageDraft'],
    [{ draft: false }, 'MessageAccount'],
  ])('finds %j among the messages of an account by %s', (predicates, index) => {
    const query = messages().where({ accountId: 'a', ...predicates });
    // SQLite names the index it picks in the plan's `detail`. Only the first step is looked at, so
    // a changed index can fail here although the rows stay right.
    const plan = database.sqlite.prepare(`EXPLAIN QUERY PLAN ${query.sql()}`).all();
    expect(plan[0]).toMatchObject({ detail: expect.stringContaining(index) });
  });

  it('reads every task from one table, in no order', () => {
    class SendTask extends Task {}
    expect(new ModelQuery(SendTask, database).one().sql()).toBe(
      'SELECT `Task`.`data` FROM `Task`   LIMIT 1',
    );
  });
});

describe('building a query', () => {
  // The range is wider than the rows asked for: 460 to 500 gives offset 350 and limit 200, which
  // covers rows 350 to 549. An empty span still gets a full page.
  it.each([
    [0, 30, 0, 200],
    [460, 500, 350, 200],
    [0, 0, 0, 200],
  ])('pages rows %i to %i by offset %i and limit %i', (start, end, offset, limit) => {
    expect(threads().page(start, end).range()).toMatchObject({ offset, limit });
  });

  it('derives an open copy, and is not changed by it', () => {
    const query = threads()
      .where({ id: ['a'] })
      .limit(5)
      .finalize();
    const copy = query.clone().where(unread.equal(true)).limit(6);
    // The list of one id comes back as the bare value, not as a list.
    expect(query.matcherValueForModelKey('id')).toBe('a');
    expect([query.matchers().length, copy.matchers().length]).toEqual([1, 2]);
    expect([query.range().limit, copy.range().limit]).toEqual([5, 6]);
    expect(copy.clone().sql()).toBe(copy.sql());
  });

  // Leaves come out in the order written, however deep they lie. `QuerySubscription` goes through
  // this list to find a condition without an attribute, so a nested one must show up too.
  it('flattens composite conditions', () => {
    const [a, b, c] = [id.equal('a'), unread.equal(true), starred.equal(true)];
    const query = threads()
      .where(new Matcher.Not([a, new Matcher.Or([b])]))
      .whereAny([c]);
    expect(query.matchersFlattened()).toEqual([a, b, c]);
  });

  // The queries are built inside functions, so that the error is thrown under `expect`. `toString`
  // is a telling key because every object inherits one. The missing limit is reported only by
  // `finalize`, as offset and limit may be set in either order.
  it.each<[string, () => unknown]>([
    [
      'ModelQuery: You cannot modify a query after calling `then` or `listen`',
      () => threads().finalize().where({}),
    ],
    ['You must provide instances of `Matcher`', () => threads().where(['a'] as never)],
    [
      'Cannot create where clause `toString:a`. toString is not an attribute of Thread',
      () => threads().where({ toString: 'a' }),
    ],
    [
      'query.include() must be called with a joined data attribute',
      () => threads().include(subject as never),
    ],
    ['Cannot use limit > 1 with one()', () => threads().one().limit(2)],
    [
      'Queries within transactions cannot be moved to the background.',
      () => threads().markNotBackgroundable().background(),
    ],
    ['an offset needs a limit', () => threads().offset(5).finalize()],
  ])('fails with "%s"', (message, build) => {
    expect(build).toThrow(message);
  });
});

describe('running', () => {
  // Thread a is read and the oldest, b and c are unread and one second apart, and each lies in
  // both folders. Message n has no body.
  beforeAll(() => {
    database.persist(
      ...['a', 'b', 'c'].map(
        (name, i) =>
          new Thread({
            id: name,
            unread: i > 0,
            inAllMail: true,
            lastMessageReceivedTimestamp: new Date(i * 1000),
            folders: [new Folder({ id: 'F' }), new Folder({ id: 'G' })],
          }),
      ),
    );
    database.persist(
      new Message({ id: 'm', body: 'Hi', date: new Date(1000) }),
      new Message({ id: 'n', date: new Date(2000) }),
    );
  });

  it('gives models, one model, ids or a count', async () => {
    expect((await threads()).map(thread => thread.id)).toEqual(['c', 'b', 'a']);
    expect(await threads().where({ id: 'a' }).one()).toBeInstanceOf(Thread);
    expect(await threads().where({ id: 'z' }).one()).toBeNull();
    expect(await threads().order(received.ascending()).idsOnly()).toEqual(['a', 'b', 'c']);
    expect(await threads().where({ unread: true }).count()).toBe(2);
    expect(await threads().limit(0)).toEqual([]);
  });

  // Newest first the threads are c, b, a. Counted once per folder the rows would be c, c, b, b, a,
  // a, and offset 1 with limit 2 would give c and b instead of b and a.
  it('gives a thread in two of the folders once, so that pages are full', async () => {
    const page = threads()
      .where(categories.containsAny(['F', 'G']))
      .limit(2)
      .offset(1);
    expect(await page.idsOnly()).toEqual(['b', 'a']);
  });

  // The difference matters to `QuerySubscription`: it takes `undefined` for data that the change
  // left out, and null for data that is there.
  it('reads the body that is included, and null for none', async () => {
    expect((await messages().includeAll()).map(message => message.body)).toEqual(['Hi', null]);
    expect((await messages()).map(message => message.body)).toEqual([undefined, undefined]);
  });

  it('rejects when the database refuses the statement or the rows make no sense', async () => {
    // An empty `whereAny` makes a statement that SQLite cannot parse. The failure has to arrive as
    // a rejection both from `run` and from awaiting the query itself.
    await expect(threads().whereAny([]).run()).rejects.toThrow('syntax error');
    await expect((async () => threads().whereAny([]))()).rejects.toThrow('syntax error');
    expect(() => threads().inflateResult([{ data: '{' }])).toThrow(
      /^Query could not parse the database result. Query: SELECT .*, Error: SyntaxError/,
    );
    expect(threads().inflateResult(null)).toBeNull();
    expect(() => threads().formatResult(null)).toThrow('Expected query result to be an array.');
    expect(() => threads().count().formatResult(null)).toThrow(
      'Expected query result to be a number.',
    );
  });
});

// `QuerySubscription` decides by `matches` whether a changed object belongs in its list. If that
// differed from the SQL, rows would come or go with the next read.
describe('a condition holds in the database for the same objects as in memory', () => {
  const day = (number: number) => new Date(Date.UTC(2024, 0, number));
  const folder = (name: string) => new Folder({ id: name });
  // The texts hold `%`, `_`, an apostrophe, mixed case and null, where SQL and JavaScript easily
  // part ways. `data` is spread last, so c overrides the default `starred`. Versions run from 0 to
  // 3 and dates from day 1 to day 4.
  const samples = [
    { id: 'a', subject: 'Lunch (50%)', unread: true, inAllMail: true, folders: [folder('in')] },
    { id: 'b', subject: "O'Brien_1", unread: false, inAllMail: true, folders: [folder('old')] },
    { id: 'c', subject: 'lunch.', starred: true, unread: false, inAllMail: false, folders: [] },
    { id: 'd', subject: null, unread: true, inAllMail: true, folders: [folder('in'), folder('x')] },
  ].map(
    (data, i) =>
      new Thread({ starred: false, version: i, lastMessageReceivedTimestamp: day(i + 1), ...data }),
  );
  let mail: ModelDatabase;
  beforeAll(() => {
    mail = new ModelDatabase();
    mail.persist(...samples);
  });
  afterAll(() => mail.close());

  const { version } = Thread.attributes;
  // `greaterThan('a')` finds only c, because capitals sort before small letters and null compares
  // with nothing. `Not` denies its conditions taken together: d is unread too, but stays since its
  // id is not a.
  it.each([
    [unread.equal(true), 'a d'],
    [unread.equal(false), 'b c'],
    [subject.equal("O'Brien_1"), 'b'],
    [subject.equal(null), 'd'],
    [subject.not(null), 'a b c'],
    [subject.like('LUNCH'), 'a c'],
    [subject.like('(50%)'), 'a'],
    [subject.like('.'), 'c'],
    [subject.like('n_1'), 'b'],
    [subject.startsWith('Lunch (50%'), 'a'],
    [subject.greaterThan('a'), 'c'],
    [id.in(['a', 'c', 'z']), 'a c'],
    [id.notIn(['a', 'c']), 'b d'],
    [version.gt(1), 'c d'],
    [version.lte(1), 'a b'],
    [received.gte(day(3)), 'c d'],
    [received.lessThan(day(3)), 'a b'],
    [categories.contains('in'), 'a d'],
    [categories.containsAny(['in', 'old', 'x']), 'a b d'],
    [new Matcher.Or([id.equal('c'), unread.equal(true)]), 'a c d'],
    [new Matcher.And([unread.equal(true), starred.equal(false)]), 'a d'],
    [new Matcher.Not([unread.equal(true), id.equal('a')]), 'b c d'],
  ])('%o: %s', async (matcher, expected) => {
    // Thread d lies in both `in` and `x`, so without `distinct` a join could list it twice. The
    // ids are sorted because the query gives the newest first, while the samples already stand in
    // order of id.
    const found = await new ModelQuery(Thread, mail).where(matcher).distinct().idsOnly();
    const matching = samples.filter(thread => thread.matches([matcher]));
    expect(found.sort().join(' ')).toBe(expected);
    expect(matching.map(thread => thread.id).join(' ')).toBe(expected);
  });
});
