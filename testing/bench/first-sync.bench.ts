/**
 * How long the engine needs for a mailbox of 20,000 messages that it has never seen: until the first
 * screens of the inbox are there, until they can be searched, until all of it can, and then for a
 * search.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { ModelQuery, type QueryDatabase } from '../../app/src/flux/models/query';
import { Thread } from '../../app/src/flux/models/thread';
import { SearchQueryParser } from '../../app/src/services/search/search-query-parser';
import { engineAccount, removeEngineProgram, startEngine } from '../engine';
import { startMailServer } from '../mail-server';
import { fillMailbox } from '../mailbox/mailbox';
import { OtherMailTools } from './other-mail-tools';

const MESSAGES = 20_000;
const FIRST_SCREENS = 100;
const SEARCHES = 20;
const MOST_RESULTS = 1000;

const server = await startMailServer();
const [account] = server.accounts;
fillMailbox(server.mailbox(account!.email), { email: account!.email, messages: MESSAGES });

const INBOX = "value = (SELECT id FROM Folder WHERE role = 'inbox')";
const LISTED = `SELECT COUNT(*) AS threads FROM ThreadCategory WHERE ${INBOX}`;
const SEARCHABLE = `SELECT COUNT(*) AS threads FROM ThreadCategory
  JOIN EngineSearchRow ON EngineSearchRow.threadId = ThreadCategory.id WHERE ${INBOX}
    AND NOT EXISTS (SELECT 1 FROM Message JOIN EngineUnsearched ON messageId = Message.id
      WHERE Message.threadId = ThreadCategory.id)`;

/** Not counted: the server looks at its own files for the first time, and the engine is built. */
await readNewest(LISTED);

for (const latency of [0, 20]) {
  server.imap.network.latency = latency;
  const name = `first sync: ${FIRST_SCREENS} newest conversations`;
  const distance = latency ? `, ${latency} ms away` : '';
  report(`${name}${distance}`, await readNewest(LISTED));
  report(`${name} searchable${distance}`, await readNewest(SEARCHABLE));
}
server.imap.network.latency = 0;

const folder = await mkdtemp(join(tmpdir(), 'quenby-bench-'));
const tools = await OtherMailTools.find(server, folder);
const others = tools && (await timeOf(() => tools.readMailbox()));
if (others) report('first sync: everything, mbsync and mu', others);

const options = { configDir: folder, account: engineAccount(server), keepsLines: false };
const engine = await startEngine(options);
const all = await timeOf(() =>
  until(folder, database => {
    const { messages, waiting } = database
      .prepare(
        `SELECT (SELECT COUNT(*) FROM Message) AS messages,
          (SELECT COUNT(*) FROM EngineUnsearched) AS waiting`,
      )
      .get() as { messages: number; waiting: number };
    return messages === MESSAGES && waiting === 0;
  }),
);
report('first sync: everything', all, others);

const database = new Sqlite(join(folder, 'larchfield.db'), { readonly: true });
const word = frequentWord(database);
const sql = new ModelQuery(Thread, {} as QueryDatabase)
  .where({ inAllMail: true })
  .structuredSearch(SearchQueryParser.parse(word))
  .limit(MOST_RESULTS)
  .sql();
const statement = database.prepare(sql);
const otherSearch = tools && (await median(() => tools.search(word)));
if (otherSearch) report('search: a word in a tenth of the mail, mu', otherSearch);
report('search: a word in a tenth of the mail', await median(() => statement.all()), otherSearch);
database.close();

await engine.kill();
await server.stop();
await rm(folder, { recursive: true });
await removeEngineProgram();

/** From the start of the engine until `count` finds the newest conversations of the inbox. */
async function readNewest(count: string): Promise<number> {
  const configDir = await mkdtemp(join(tmpdir(), 'quenby-bench-'));
  let reader: Awaited<ReturnType<typeof startEngine>> | undefined;
  const time = await timeOf(async () => {
    reader = await startEngine({ configDir, account: engineAccount(server) });
    await until(configDir, database => {
      const { threads } = database.prepare(count).get() as { threads: number };
      return threads >= FIRST_SCREENS;
    });
  });
  await reader!.kill('SIGKILL');
  await rm(configDir, { recursive: true });
  return time;
}

/** Waits for something in the database, as a window would find it. */
async function until(
  configDir: string,
  isTrue: (database: Sqlite.Database) => boolean,
): Promise<void> {
  for (;;) {
    try {
      const database = new Sqlite(join(configDir, 'larchfield.db'), {
        readonly: true,
        fileMustExist: true,
      });
      try {
        while (!isTrue(database)) await pause();
        return;
      } finally {
        database.close();
      }
    } catch {
      // The engine has not made it yet.
      await pause();
    }
  }
}

/** The word that comes closest to being found in a tenth of all conversations. */
function frequentWord(database: Sqlite.Database): string {
  const { threads } = database.prepare('SELECT COUNT(*) AS threads FROM Thread').get() as {
    threads: number;
  };
  const count = database.prepare(
    'SELECT COUNT(*) AS found FROM ThreadSearch WHERE ThreadSearch MATCH ?',
  );
  const words = [
    'meeting',
    'garden',
    'price',
    'plan',
    'photo',
    'order',
    'water',
    'weekend',
    'tree',
  ];
  const distance = (candidate: string) =>
    Math.abs((count.get(candidate) as { found: number }).found - threads / 10);
  return words.sort((a, b) => distance(a) - distance(b))[0]!;
}

async function timeOf(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

async function median(work: () => unknown): Promise<number> {
  const times: number[] = [];
  for (let i = 0; i < SEARCHES; i++) times.push(await timeOf(work));
  return times.sort((a, b) => a - b)[SEARCHES / 2]!;
}

function pause(): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, 20));
}

/** `others`: what other programs need for the same. */
function report(name: string, time: number, others?: number): void {
  const ratio = others && { timesOthers: Number((time / others).toFixed(2)) };
  console.log(JSON.stringify({ name, milliseconds: Number(time.toFixed(1)), ...ratio }));
}
