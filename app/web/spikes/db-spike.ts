/** Proves that the worker keeps a database in the browser, and answers at once. */
import { openBrowserDatabase, type BrowserDatabase } from '../../src/services/browser-database';
import { out, setStatus } from './verdict';

/**
 * Also decides whether rows are missing: a table with fewer than this many is filled up, one with
 * this many counts as kept from an earlier session.
 */
const MESSAGES = 20_000;
const THREADS = 4000;
/**
 * The limit is exclusive, so a query that takes exactly 50 ms is marked as failed.
 */
const FAST_MS = 50;

/**
 * IF NOT EXISTS lets this run on every load, also over a database that was kept. The two indexes
 * fit the two timed queries: (threadId, date) finds a thread's rows already in date order, and
 * (accountId, unread, date) counts unread rows without reading the table.
 */
const TABLE = `
  CREATE TABLE IF NOT EXISTS message (id TEXT PRIMARY KEY, accountId TEXT, threadId TEXT, subject TEXT,
    unread INTEGER, date INTEGER);
  CREATE INDEX IF NOT EXISTS message_thread ON message (threadId, date);
  CREATE INDEX IF NOT EXISTS message_unread ON message (accountId, unread, date);`;

/**
 * Goes on from the number of rows already there. Ids run m0, m1, m2 and so on in order, so 500
 * rows found means that m500 is next. One transaction around the loop spares a commit for each
 * insert, which would dominate the time.
 */
async function seed(database: BrowserDatabase, from: number): Promise<void> {
  const begin = performance.now();
  await database.exec('BEGIN');
  // Row 1234 goes to thread t1234, and so do 5234, 9234, 13234 and 17234: five messages for each
  // of the 4,000 threads. Rows whose number divides by three are unread, 6,667 of the 20,000, and
  // dates lie 60 seconds apart.
  for (let i = from; i < MESSAGES; i++) {
    await database.run('INSERT OR REPLACE INTO message VALUES (?, ?, ?, ?, ?, ?)', [
      `m${i}`,
      'acct-1',
      `t${i % THREADS}`,
      `Message subject number ${i}`,
      i % 3 === 0 ? 1 : 0,
      1_700_000_000 + 60 * i,
    ]);
  }
  await database.exec('COMMIT');
  out(`seeded in ${Math.round(performance.now() - begin)} ms`, 'ok');
}

/**
 * Measures from the call until the rows are back on the page, so the way to the worker and back
 * counts too.
 */
async function timed(database: BrowserDatabase, sql: string, values: readonly unknown[]) {
  const begin = performance.now();
  const rows = await database.all(sql, values);
  const ms = performance.now() - begin;
  return { rows, ms, mark: ms < FAST_MS ? ('ok' as const) : ('fail' as const) };
}

async function proveDatabase(database: BrowserDatabase): Promise<void> {
  const { persistent } = database;
  await database.exec(TABLE);
  if (!persistent) {
    out(
      'note: OPFS is unavailable even in the worker (private browsing?), so the database is in-memory — engine and queries are real, but persistence cannot be shown here.',
      'fail',
    );
  }
  const [found] = await database.all('SELECT COUNT(*) AS n FROM message');
  // COUNT(*) yields one row even for an empty table, so the first row can be relied on.
  const existing = Number(found!['n']);
  const seeded = existing < MESSAGES;
  if (seeded) {
    out(`empty (or partial) database — seeding ${MESSAGES.toLocaleString()} messages…`);
    await seed(database, existing);
  } else {
    const count = existing.toLocaleString();
    out(
      `loaded ${count} messages from a previous session — OPFS persisted the database across reload`,
      'ok',
    );
  }

  const ofThread = 'SELECT id, subject, date FROM message WHERE threadId = ? ORDER BY date DESC';
  const thread = await timed(database, ofThread, ['t1234']);
  const threadRows = thread.rows.length;
  out(`thread query: ${threadRows} rows in ${thread.ms.toFixed(2)} ms`, thread.mark);
  const ofAccount = 'SELECT COUNT(*) AS n FROM message WHERE accountId = ? AND unread = 1';
  const count = await timed(database, ofAccount, ['acct-1']);
  const unread = Number(count.rows[0]!['n']);
  out(`unread count: ${unread.toLocaleString()} in ${count.ms.toFixed(2)} ms`, count.mark);

  // m3 was seeded as unread, since 3 % 3 is 0. The unread count above is taken before this update,
  // so it does not show the change until the next session.
  await database.run('UPDATE message SET unread = 0 WHERE id = ?', ['m3']);
  const [changed] = await database.all('SELECT unread FROM message WHERE id = ?', ['m3']);
  const isRead = changed!['unread'] === 0;
  out(
    `applied a delta (mark m3 read) → re-query shows unread=${changed!['unread']}`,
    isRead ? 'ok' : 'fail',
  );

  const isFast = isRead && thread.mark === 'ok' && count.mark === 'ok';
  // A database in memory can be fast and still not pass. Having seeded does not prevent a pass, it
  // merely changes the status text.
  const ok = isFast && persistent;
  setStatus(statusOf({ isFast, persistent, seeded }), ok ? 'ok' : 'fail');
  document.title = ok ? 'DB SPIKE PASS' : 'DB SPIKE CHECK';
  const timings = { threadMs: thread.ms, unreadMs: count.ms };
  const result = { ok, persistent, seeded, existing, ...timings, threadRows, unread };
  Object.assign(globalThis, { __DB_SPIKE: result });
}

/**
 * The first condition that holds wins, so a slow or wrong query is told before missing
 * persistence.
 */
function statusOf(found: { isFast: boolean; persistent: boolean; seeded: boolean }): string {
  if (!found.isFast) return 'CHECK — see timings below';
  if (!found.persistent) return 'PARTIAL — queries fast, but this session was in-memory';
  if (found.seeded) return 'PASS — now reload this page to prove OPFS persistence';
  return 'PASS — database persisted across reload, queries fast';
}

const worker = new URL('db-worker.js', import.meta.url).href;
openBrowserDatabase('replica-spike', worker).then(proveDatabase, error => {
  setStatus('FAIL — could not start the database worker', 'fail');
  out(error.message, 'fail');
  Object.assign(globalThis, { __DB_SPIKE: { ok: false, error: error.message } });
});
