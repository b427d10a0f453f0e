/**
 * An engine that reads 100,000 messages for the first time: how much memory it takes, and how long a
 * click waits meanwhile until the database shows its effect.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import type { TaskJSON } from '../../engine/model-json';
import { engineAccount, removeEngineProgram, startEngine } from '../engine';
import { startMailServer } from '../mail-server';
import { fillMailbox } from '../mailbox/mailbox';

const MESSAGES = 100_000;
const BETWEEN_CLICKS = 300;

const server = await startMailServer();
const [account] = server.accounts;
fillMailbox(server.mailbox(account!.email), { email: account!.email, messages: MESSAGES });

const configDir = await mkdtemp(join(tmpdir(), 'quenby-bench-'));
const start = performance.now();
const engine = await startEngine({ configDir, account: engineAccount(server) });
await engine.waitForObject('Thread');
const database = new Sqlite(join(configDir, 'larchfield.db'), { readonly: true });
const unread = database.prepare(
  `SELECT (SELECT COUNT(*) FROM Message) < ${MESSAGES}
    OR EXISTS (SELECT 1 FROM EngineUnsearched) AS isReading`,
);

const waits: number[] = [];
while ((unread.get() as { isReading: number }).isReading) {
  await pause(BETWEEN_CLICKS);
  waits.push(await click());
  // The client has read them; here they would fill the memory.
  engine.lines.splice(0);
}
const all = performance.now() - start;
const status = await readFile(`/proc/${engine.pid}/status`, 'utf8');
const peak = Number(/VmHWM:\s+(\d+)/.exec(status)![1]) / 1000;
waits.sort((a, b) => a - b);

console.log(JSON.stringify({ name: 'large mailbox: everything', milliseconds: Math.round(all) }));
console.log(JSON.stringify({ name: 'large mailbox: peak memory', megabytes: Math.round(peak) }));
for (const [name, part] of [
  ['half of all clicks', 0.5],
  ['19 of 20 clicks', 0.95],
  ['the slowest click', 1],
] as const) {
  const milliseconds = Math.round(waits[Math.ceil(waits.length * part) - 1]!);
  console.log(JSON.stringify({ name: `large mailbox: ${name} shown within`, milliseconds }));
}

database.close();
await engine.kill();
await server.stop();
await rm(configDir, { recursive: true });
await removeEngineProgram();

/** Stars a conversation of the inbox, or takes the star away. Resolves when the client hears of it. */
async function click(): Promise<number> {
  const { id, starred } = database
    .prepare('SELECT id, starred FROM Thread ORDER BY lastMessageReceivedTimestamp DESC LIMIT 1')
    .get() as { id: string; starred: number };
  const clicked = performance.now();
  const taskId = engine.queue('ChangeStarredTask', { threadIds: [id], starred: !starred });
  await engine.waitForObject<TaskJSON>('Task', task => task.id === taskId);
  return performance.now() - clicked;
}

function pause(time: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, time));
}
