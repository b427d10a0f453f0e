import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { ReplicaBrowser } from '../../../testing/replica-page';
import type * as module from './browser-database';
import type { BrowserDatabase } from './browser-database';

declare global {
  var tested: typeof module;
  var replica: BrowserDatabase;
}

let browser: ReplicaBrowser;
beforeAll(async () => {
  browser = await ReplicaBrowser.open('app/src/services/browser-database.ts');
});
afterAll(() => browser?.close());

/** Resolves with whether the replica lies on disk. */
const open = (page: Page, name = 'mailbox-a') =>
  page.evaluate(async dbName => {
    globalThis.replica = await tested.openBrowserDatabase(dbName, 'db-worker.js');
    return replica.persistent;
  }, name);

const all = (page: Page, sql: string) => page.evaluate(text => replica.all(text), sql);

it('keeps what was written when the page loads again, however late its files are free', async () => {
  const page = await browser.openPage();
  expect(await open(page)).toBe(true);
  await page.evaluate(() => replica.exec('CREATE TABLE Mail (id TEXT, size INTEGER)'));
  for (let round = 1; round <= 5; round++) {
    // The page goes in the middle of its work.
    await page.evaluate(async () => {
      const sql = 'INSERT INTO Mail VALUES (?, ?)';
      await replica.batch([
        { sql, values: ['a', 1] },
        { sql, values: ['b', undefined] },
      ]);
      void replica.all(
        'WITH RECURSIVE n(x) AS (SELECT 1 UNION ALL SELECT x + 1 FROM n LIMIT 3000000) SELECT count(*) FROM n',
      );
    });
    await page.reload();
    expect(await open(page)).toBe(true);
    expect(await all(page, 'SELECT count(*) AS count, sum(size) AS size FROM Mail')).toEqual([
      { count: 2 * round, size: round },
    ]);
  }
  await page.close();
});

it('counts changes, and stays usable after an error', async () => {
  const page = await browser.openPage();
  await open(page, 'mailbox-b');
  const outcome = await page.evaluate(async () => {
    await replica.exec('CREATE TABLE T (a); INSERT INTO T VALUES (1), (2), (3)');
    const fault = await replica.run('UPDATE Missing SET a = 1').catch(error => error.message);
    const { changes } = await replica.run('UPDATE T SET a = a + ? WHERE a > ?', [10, 1]);
    return {
      fault,
      changes,
      none: await replica.batch([]),
      rows: await replica.all('SELECT a FROM T'),
    };
  });
  expect(outcome).toEqual({
    fault: expect.stringContaining('no such table: Missing'),
    changes: 2,
    none: { changes: 0 },
    rows: [{ a: 1 }, { a: 12 }, { a: 13 }],
  });
  await page.close();
});

it('deletes the replica of whoever was signed in before, and all when somebody signs out', async () => {
  const page = await browser.openPage();
  await open(page, 'mailbox-c');
  await page.evaluate(() => replica.exec('CREATE TABLE Private (a)'));
  await page.reload();
  await open(page, 'mailbox-d');
  await page.reload();
  await open(page, 'mailbox-c');
  expect(await all(page, 'SELECT name FROM sqlite_master')).toEqual([]);
  expect(await page.evaluate(() => replica.wipe())).toBe(true);
  const files = await page.evaluate(async () => {
    const names = [];
    for await (const name of (await navigator.storage.getDirectory()).keys()) names.push(name);
    return names;
  });
  expect(files).toEqual([]);
  await page.close();
});

it('keeps of somebody else only the drafts that the service may not have', async () => {
  const page = await browser.openPage();
  await open(page, 'mailbox-f');
  await page.evaluate(async () => {
    await replica.exec(`
      CREATE TABLE _quenby_meta (key TEXT PRIMARY KEY, value TEXT);
      CREATE TABLE Message (id TEXT, accountId TEXT, headerMessageId TEXT, draft INTEGER);
      CREATE INDEX MessageDraft ON Message (draft);
      CREATE TABLE MessageBody (id TEXT PRIMARY KEY, value TEXT);
      CREATE VIRTUAL TABLE Search USING fts5 (text);
      INSERT INTO Search VALUES ('PrivateMail');
      WITH RECURSIVE n(x) AS (SELECT 1 UNION ALL SELECT x + 1 FROM n LIMIT 300)
        INSERT INTO MessageBody SELECT x, replace(hex(zeroblob(500)), '00', 'PrivateMail') FROM n;
      INSERT INTO Message VALUES ('kept', 'a', 'kept@x', 1), ('saved', 'a', 'saved@x', 1), ('mail', 'a', 'm@x', 0);
      INSERT INTO MessageBody VALUES ('kept', 'Unsaved'), ('saved', 'PrivateMail'), ('mail', 'PrivateMail');
      INSERT INTO _quenby_meta VALUES ('draft.a.kept@x', 'save'), ('cursor.a', '7')`);
  });
  // Also the second time, and when the replica of the person in between goes.
  for (const other of ['mailbox-g', 'mailbox-h']) {
    await page.reload();
    await open(page, other);
    expect(await page.evaluate(() => replica.wipe())).toBe(true);
  }
  const isMailLeft = await page.evaluate(async () => {
    const pool = await (await navigator.storage.getDirectory()).getDirectoryHandle('.quenby-opfs');
    const files = await pool.getDirectoryHandle('.opaque');
    const texts = [];
    for await (const handle of files.values()) {
      texts.push(await (await (handle as FileSystemFileHandle).getFile()).text());
    }
    return [texts.join().includes('Unsaved'), texts.join().includes('PrivateMail')];
  });
  expect(isMailLeft).toEqual([true, false]);
  await page.reload();
  await open(page, 'mailbox-f');
  expect(
    await all(
      page,
      'SELECT key, id, MessageBody.value FROM _quenby_meta, Message JOIN MessageBody USING (id)',
    ),
  ).toEqual([{ key: 'draft.a.kept@x', id: 'kept', value: 'Unsaved' }]);
  expect(await page.evaluate(() => replica.wipe())).toBe(true);
  await page.close();
});

it('begins anew when the file is no database any more', async () => {
  const page = await browser.openPage();
  await open(page, 'mailbox-e');
  await page.evaluate(() => replica.exec('CREATE TABLE Lost (a)'));
  await page.reload();
  await page.evaluate(async () => {
    const root = await navigator.storage.getDirectory();
    const pool = await root.getDirectoryHandle('.quenby-opfs');
    const files = await pool.getDirectoryHandle('.opaque');
    for await (const handle of files.values()) {
      const file = handle as FileSystemFileHandle;
      if ((await file.getFile()).size <= 4096) continue;
      const writer = await file.createWritable({ keepExistingData: true });
      // Behind what the pool itself writes there.
      await writer.write({ type: 'write', position: 4096, data: 'no database'.repeat(20) });
      await writer.close();
    }
  });
  expect(await open(page, 'mailbox-e')).toBe(true);
  expect(await all(page, 'SELECT name FROM sqlite_master')).toEqual([]);
  await page.close();
});

it('keeps the replica in memory while another page holds the files', async () => {
  const [first, second] = [await browser.openPage(), await browser.openPage()];
  await open(first);
  await first.evaluate(() => replica.exec('CREATE TABLE Kept (a)'));
  expect(await open(second)).toBe(false);
  expect(await all(second, 'SELECT name FROM sqlite_master')).toEqual([]);
  expect(await all(first, 'SELECT name FROM sqlite_master')).toEqual([{ name: 'Kept' }]);
});
