import Database from 'better-sqlite3';
import { execFileSync } from 'node:child_process';
import { readdirSync, readlinkSync } from 'node:fs';
import { copyFile, mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { buildNodeProgram, type NodeProgram } from '../../testing/node-program';
import { DatabaseReaders } from './database-readers';
import type { Lane } from './query';

/** Counts far enough to keep a reader busy for a good part of a second. */
const counting = (end: number) => `SELECT count(*) AS n FROM (
  WITH RECURSIVE c(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM c WHERE i < ${end}) SELECT i FROM c)`;
const LONG = counting(3_000_000);

let program: NodeProgram;
let folder: string;
let engine: Database.Database;
let readers: DatabaseReaders;

beforeAll(async () => {
  program = await buildNodeProgram('host/database/reader.ts');
});
afterAll(() => program.remove());

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-readers-'));
  const databasePath = join(folder, 'larchfield.db');
  engine = new Database(databasePath);
  engine.pragma('journal_mode = WAL');
  engine.exec(`CREATE TABLE Thread (id TEXT PRIMARY KEY, subject TEXT, unread INTEGER)`);
  engine.prepare('INSERT INTO Thread VALUES (?, ?, ?)').run('t1', 'Lunch', 1);
  readers = new DatabaseReaders({ programPath: program.path, databasePath });
});
afterEach(async () => {
  await readers.close();
  engine.close();
  await rm(folder, { recursive: true });
});

const ask = async (sql: string, values: unknown[] = [], lane: Lane = 'foreground', window = 1) =>
  (await readers.query(window, lane, { sql, values })).result;

function readerProcesses(): number[] {
  const children = execFileSync('ps', ['-o', 'pid=,args=', '--ppid', String(process.pid)]);
  const lines = children.toString().split('\n');
  return lines.filter(line => line.includes(program.path)).map(line => parseInt(line));
}

it('gives the next window the reader that was started ahead', async () => {
  readers.prepare();
  await vi.waitFor(() => expect(readerProcesses()).toHaveLength(1));
  const prepared = readerProcesses();
  await ask('SELECT 1');
  expect(readerProcesses()).toEqual(prepared);
  await ask('SELECT 1', [], 'foreground', 2);
  expect(readerProcesses()).toHaveLength(2);
});

describe.each(['foreground', 'background'] as const)('the %s reader', lane => {
  it('sees what the engine has just written', async () => {
    expect(await ask('SELECT subject FROM Thread', [], lane)).toEqual([{ subject: 'Lunch' }]);
    engine.exec(`UPDATE Thread SET subject = 'Dinner'`);
    expect(await ask('SELECT subject FROM Thread', [], lane)).toEqual([{ subject: 'Dinner' }]);
  });

  it('cannot write', async () => {
    await expect(ask('DELETE FROM Thread', [], lane)).rejects.toThrow('readonly');
  });

  it('names the query and the reason of a failure', async () => {
    await expect(ask('SELECT colour FROM Thread WHERE id = ?', ['t1'], lane)).rejects.toThrow(
      'DatabaseStore: Query SELECT colour FROM Thread WHERE id = ?, ["t1"] failed no such column',
    );
  });

  it('uses the new columns after the engine has changed a table', async () => {
    await ask('SELECT * FROM Thread', [], lane);
    engine.exec(`ALTER TABLE Thread ADD COLUMN starred DEFAULT 7`);
    expect(await ask('SELECT * FROM Thread', [], lane)).toMatchObject([{ id: 't1', starred: 7 }]);
  });
});

it('binds booleans and absent values the way SQLite stores them', async () => {
  const [row] = (await ask('SELECT ? AS yes, ? AS no, ? AS absent', [
    true,
    false,
    undefined,
  ])) as object[];
  expect(row).toEqual({ yes: 1, no: 0, absent: null });
});

it('answers in order, without a long background query in the way', async () => {
  const answered: string[] = [];
  const note = (name: string) => () => answered.push(name);
  await Promise.all([
    ask(LONG, [], 'background').then(note('background')),
    ask(`SELECT 1 WHERE '${'x'.repeat(300_000)}' != ''`).then(note('first')),
    ask('SELECT 2').then(note('second')),
  ]);
  expect(answered).toEqual(['first', 'second', 'background']);
});

it('tells the plan of a slow query', async () => {
  const { milliseconds, plan } = await readers.query(1, 'background', { sql: LONG, values: [] });
  expect(milliseconds).toBeGreaterThan(100);
  expect(plan).toContain('SCAN');
});

it('waits for a database that the engine has for itself', async () => {
  engine.pragma('locking_mode = EXCLUSIVE');
  engine.exec(`UPDATE Thread SET subject = 'Dinner'`);
  const answer = ask('SELECT subject FROM Thread');
  expect(await Promise.race([answer, setTimeout(200, 'still waiting')])).toBe('still waiting');
  engine.close();
  expect(await answer).toEqual([{ subject: 'Dinner' }]);
});

it('answers every query although its process is killed', async () => {
  await ask('SELECT 1');
  const answers = Promise.all([ask(LONG), ask('SELECT subject FROM Thread')]);
  for (const pid of readerProcesses()) process.kill(pid, 'SIGKILL');
  expect(await answers).toEqual([[{ n: 3_000_000 }], [{ subject: 'Lunch' }]]);
});

it('fails only the query that kills its process again and again', async () => {
  await ask('SELECT 1');
  const deadly = ask(counting(30_000_000));
  const innocent = ask('SELECT subject FROM Thread');
  let isSettled = false;
  deadly.catch(() => {}).finally(() => (isSettled = true));
  while (!isSettled) {
    for (const pid of readerProcesses()) if (isAtQuery(pid)) process.kill(pid, 'SIGKILL');
    await setTimeout(20);
  }
  await expect(deadly).rejects.toThrow('ended unexpectedly');
  expect(await innocent).toEqual([{ subject: 'Lunch' }]);
});

/** A reader opens the database for its first query. */
function isAtQuery(pid: number): boolean {
  const files = `/proc/${pid}/fd`;
  try {
    return readdirSync(files).some(file => readlinkSync(join(files, file)).endsWith('.db'));
  } catch {
    return false; // it has just ended
  }
}

it('fails every query when the reader cannot be started', async () => {
  const programPath = join(folder, 'ends-at-once.mjs');
  await writeFile(programPath, '');
  const broken = new DatabaseReaders({ programPath, databasePath: '' });
  const query = { sql: 'SELECT 1', values: [] };
  const answers = [1, 2].map(() => broken.query(1, 'foreground', query));
  for (const answer of answers) await expect(answer).rejects.toThrow('ended unexpectedly');
});

it('reads again once the library is there that was just being installed', async () => {
  const programPath = join(folder, 'reader.mjs');
  await copyFile(program.path, programPath);
  const library = join(folder, 'node_modules', 'better-sqlite3');
  await mkdir(library, { recursive: true });
  await writeFile(join(library, 'index.js'), `module.exports = function () { throw Error('!'); };`);
  const waiting = new DatabaseReaders({ programPath, databasePath: join(folder, 'larchfield.db') });
  await expect(waiting.open(1)).rejects.toThrow('ended unexpectedly');
  await rm(library, { recursive: true });
  await symlink(resolve('node_modules/better-sqlite3'), library);
  await waiting.open(1);
  await waiting.close();
});

it('has let go of the file when it is closed, and answers whoever still waits', async () => {
  await ask('SELECT 1', [], 'foreground', 2);
  const open = expect(ask(LONG)).rejects.toThrow('has been closed');
  await readers.close();
  await open;
  expect(readerProcesses()).toEqual([]);
  await expect(ask('SELECT 1')).rejects.toThrow('has been closed');
});

it('ends the readers of a window with it', async () => {
  await Promise.all([ask('SELECT 1', [], 'background'), ask('SELECT 1', [], 'foreground', 2)]);
  await readers.closeWindow(1);
  expect(readerProcesses()).toHaveLength(1);
});

it('keeps no background reader for which there is no work, and starts one when there is', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await ask('SELECT 1', [], 'background');
  await ask('SELECT 1', [], 'foreground');
  vi.advanceTimersByTime(4900);
  await ask('SELECT 1', [], 'background');
  vi.advanceTimersByTime(4900);
  expect(readerProcesses()).toHaveLength(2);
  vi.advanceTimersByTime(100);
  vi.useRealTimers();
  await vi.waitFor(() => expect(readerProcesses()).toHaveLength(1), 5000);
  expect(await ask('SELECT subject FROM Thread', [], 'background')).toHaveLength(1);
});
