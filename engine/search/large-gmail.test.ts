import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';

const bed = new EngineBed({ gmail: {} });
const SOON = { timeout: 20_000, interval: 200 };

function inFile<T>(name: string, work: (database: Sqlite.Database) => T): T {
  const database = new Sqlite(join(bed.configDir, name));
  try {
    return work(database);
  } finally {
    database.close();
  }
}

const isFound = (word: string) =>
  inFile('larchfield.db', database =>
    database.prepare('SELECT 1 FROM ThreadSearch WHERE ThreadSearch MATCH ?').get(word),
  ) !== undefined;

it('lets the search know a large mailbox day by day, but who wrote at once, and all new mail', async () => {
  const engine = await bed.start();
  await engine.waitForObject('Folder');
  const date = 'Date: Mon, 3 Feb 2020 10:00:00 +0000';
  await engine.kill();
  inFile('larchfield.db', database =>
    database.exec(
      `WITH RECURSIVE newer (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM newer WHERE n < 20001)
        INSERT INTO Message (id, accountId, date) SELECT n, 'annexampleorg', 1700000000 FROM newer`,
    ),
  );
  const deliver = (...message: [string, string?]) =>
    bed.server.deliver('ann@example.org', ...message);
  const text = `${'So far '.repeat(500)} lighthouse`;
  deliver(letter('Harbour', { headers: [date], text }), '[Gmail]/All Mail');
  const next = await bed.start();
  await expect.poll(() => isFound('harbour'), SOON).toBe(true);
  deliver(letter('Tides', { text: 'High water at eight' }));
  await expect.poll(() => isFound('water'), SOON).toBe(true);
  expect(isFound('lighthouse')).toBe(false);
  await next.kill();
  inFile('drovan-annexampleorg.state', state =>
    state.exec('UPDATE FirstSight SET since = since - 86400'),
  );
  await bed.start();
  await expect.poll(() => isFound('lighthouse'), SOON).toBe(true);
}, 90_000);
