/*
 * Tests the local search in two ways. One compares the SQL written for a query with the expected
 * text, and the other runs queries on a real database and compares the ids of the threads found.
 * That database is filled once with four threads and shared by the tests, which just read from it.
 * The threads differ in their words and columns so that a wrong condition shows as a missing or an
 * extra id.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { installHubForAccounts } from '../../../../testing/client-hub';
import { ModelDatabase } from '../../../../testing/model-database';
import { Thread } from '../../flux/models/thread';
import { LocalSearchQueryBackend } from './search-query-backend-local';
import { SearchQueryParser } from './search-query-parser';

let database: ModelDatabase;

beforeAll(() => {
  installHubForAccounts([]);
  database = new ModelDatabase();
  // The values go in by position, so the call below must keep the order of the columns.
  const addRow = database.sqlite.prepare('INSERT INTO ThreadSearch VALUES (?, ?, ?, ?, ?, ?)');
  const noteRow = database.sqlite.prepare("INSERT INTO EngineSearchRow VALUES (?, 'a', ?, 0)");
  // The indexed words and the columns of the thread are given apart from each other; nothing
  // derives one from the other here.
  const add = (id: string, row: Partial<Record<string, string>>, thread: object = {}) => {
    database.persist(
      new Thread({
        id,
        accountId: 'a',
        unread: false,
        starred: false,
        attachmentCount: 0,
        ...thread,
      }),
    );
    const { subject = '', to = '', from = '', categories = 'inbox', body = '' } = row;
    // The index row has to be added first, because its row number is noted with the id of the
    // thread right after.
    const { lastInsertRowid } = addRow.run(id, subject, to, from, categories, body);
    noteRow.run(id, lastInsertRowid);
  };
  // The sender holds address and name, so both ann and "Ann Lee" find it.
  add('park', { subject: 'Saturday', from: 'ann@a.org Ann Lee', body: 'Meet me in the park.' });
  add('rnd', { subject: 'Research & development', body: `It's 5" wide`, categories: 'My Folder' });
  // Ann is the recipient here, so "ann" finds this thread and from:"Ann Lee" does not. It is also
  // the one thread that is unread and has attachments.
  add('plan', { to: 'ann@a.org', body: 'The plan' }, { unread: true, attachmentCount: 2 });
  // The one thread given a time, the start of 1970, so before:1980/01/01 and since:1969 both find
  // it.
  add(
    'star',
    { categories: 'trash' },
    { starred: true, lastMessageReceivedTimestamp: new Date(0) },
  );
});
afterAll(() => database.close());

const compiled = (query: string) =>
  new LocalSearchQueryBackend('Thread').compile(SearchQueryParser.parse(query));
/**
 * The text goes in as it stands, so a row with an apostrophe must write it doubled, as SQL needs
 * it.
 */
const match = (text: string) =>
  `(\`Thread\`.\`id\` IN (SELECT \`content_id\` FROM \`ThreadSearch\` WHERE \`ThreadSearch\` MATCH '${text}'))`;

const UNREAD = '(`Thread`.`unread` > 0)';
const STARRED = '(`Thread`.`starred` > 0)';

// Where a NOT has lost its first operand, one full-text query can no longer hold the whole. That
// is why "a & NOT b" gives two of them, joined in SQL.
it.each([
  ['foo', match('("foo"*)')],
  ['foo bar', match('(("foo"*) AND ("bar"*))')],
  ['a b c', match('(("a"*) AND (("b"*) AND ("c"*)))')],
  ["it's", match('("it\'\'s"*)')],
  ['a"b', match('("a""b"*)')],
  ['東京', match('(" 東  京 "*)')],
  ['in:"My Folder"', match('(categories : "My Folder"*)')],
  ['from:a OR to:b', match('((from_ : "a"*) OR (to_ : "b"*))')],
  ['subject:a NOT b', match('((subject : "a"*) NOT ("b"*))')],
  ['from:bob is:unread', `(${match('(from_ : "bob"*)')} AND ${UNREAD})`],
  ['is:unread from:a b', `(${UNREAD} AND ${match('((from_ : "a"*) AND ("b"*))')})`],
  ['is:unread OR is:starred', `(${UNREAD} OR ${STARRED})`],
  ['is:read', '(`Thread`.`unread` = 0)'],
  [
    '(is:unread) NOT (in:trash OR in:spam)',
    `(${UNREAD} AND NOT ${match('((categories : "trash"*) OR (categories : "spam"*))')})`,
  ],
  ['has:attachment', '(`Thread`.`data` NOT LIKE \'%"attachmentCount":0%\')'],
  // An operator with nothing behind it restricts nothing.
  ['foo OR', match('("foo"*)')],
  ['is:unread AND NOT', UNREAD],
  // What no index holds must not keep the other words from being found.
  ['a & b', match('(("a"*) AND ("b"*))')],
  ['a & NOT b', `(${match('("a"*)')} AND (NOT ${match('("b"*)')}))`],
  ['a NOT &', match('("a"*)')],
  ['&', match('("&"*)')],
])('%j becomes SQL', (query, sql) => {
  expect(compiled(query)).toBe(sql);
});

it('compares dates in whole seconds', () => {
  // Months count from 0, so 4 is May. The time is midnight in local time, and dividing turns
  // milliseconds into seconds.
  const date = new Date(2018, 4, 31).getTime() / 1000;
  const column = '`Thread`.`lastMessageReceivedTimestamp`';
  // Both comparisons are strict: mail of exactly that second is found by neither.
  expect(compiled('before:2018/05/31')).toBe(`(${column} < ${date})`);
  expect(compiled('since:2018/05/31')).toBe(`(${column} > ${date})`);
  // A month without a day means its first day, and digits of full width are read like others.
  for (const text of ['2018-05', '2018/5', '"May 2018"', '２０１８-05']) {
    expect(compiled(`before:${text}`)).toBe(compiled('before:2018/05/01'));
  }
});

// Expected ids stand in alphabetical order. The rows with 400 words go far beyond the 20 that are
// nested in brackets, so they test the flat form of a chain.
it.each([
  ['meet park', ['park']],
  ['meet me in the park', ['park']],
  ['research & development', ['rnd']],
  ['from:"Ann Lee"', ['park']],
  ['ann', ['park', 'plan']],
  [`"it's 5"`, ['rnd']],
  ['in:"my fol"', ['rnd']],
  ['ann NOT is:unread', ['park']],
  ['has:attachment', ['plan']],
  ['in:trash OR plan', ['plan', 'star']],
  ['before:1980/01/01', ['star']],
  ['before:2012', ['star']],
  ['since:1969', ['star']],
  ['since:2012 OR plan', ['plan']],
  // A date that cannot be read finds nothing, and excludes everything.
  ['before:banana', []],
  ['park before:banana', []],
  ['park NOT before:banana', []],
  ['before:banana OR is:unread', ['plan']],
  ['&', []],
  ['"', []],
  ['from:', []],
  ['& NOT plan', ['park', 'rnd', 'star']],
  [`x') OR 1=1 --`, []],
  [Array(400).fill('park').join(' '), ['park']],
  [Array(400).fill('park').join(' OR '), ['park']],
])('%j finds %j', async (query, ids) => {
  const tree = SearchQueryParser.parseLoosely(query);
  // The flag may change how the database looks for threads, but not which ones it finds.
  for (const findsMany of [false, true]) {
    const threads = await database.findAll(Thread).structuredSearch(tree, { findsMany });
    // Sorted because the order of the results is not tested here.
    expect(threads.map(({ id }) => id).sort()).toEqual(ids);
  }
});
