import { mkdtemp, open, readdir, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { StateFile } from './state-file';

const PAGE = 4096;
const ROWS = 2000;
const tables = ['CREATE TABLE IF NOT EXISTS Note (id INTEGER PRIMARY KEY, text TEXT NOT NULL)'];

let folder: string;
beforeEach(async () => void (folder = await mkdtemp(join(tmpdir(), 'state-'))));
afterEach(() => rm(folder, { recursive: true }));

it('keeps what lies before and behind the damage', async () => {
  const path = join(folder, 'account.state');
  const whole = await StateFile.open(path, [...tables, ['Note', 'isOdd', 'INTEGER']]);
  whole.write(() => {
    for (let id = 1; id <= ROWS; id++) {
      whole.run('INSERT INTO Note (id, text) VALUES (?, ?)', id, JSON.stringify(['x'.repeat(300)]));
    }
  });
  whole.close();
  const middle = Math.floor((await stat(path)).size / PAGE / 2) * PAGE;
  const file = await open(path, 'r+');
  await file.write(Buffer.alloc(3 * PAGE, 0x5a), 0, undefined, middle);
  await file.close();

  // Another version of the program is the first to see the damage.
  const remains = await StateFile.open(path, [
    'CREATE TABLE IF NOT EXISTS New (id INTEGER PRIMARY KEY)',
    ...tables,
    ['Note', 'writtenBy', 'TEXT'],
  ]);
  const { first, last, count } = remains.get<Record<string, number>>(
    'SELECT MIN(id) AS first, MAX(id) AS last, COUNT(*) AS count FROM Note',
  )!;
  expect({ first, last, isRemains: remains.isRemains }).toEqual({
    first: 1,
    last: ROWS,
    isRemains: true,
  });
  expect(count).toBeGreaterThan(ROWS * 0.9);
  expect(count).toBeLessThan(ROWS);
  expect((await readdir(folder)).filter(name => name.includes('damaged'))).toEqual([]);
  remains.close();
});
