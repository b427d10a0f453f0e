/**
 * An engine that meets a person's 5,000 events and 10,000 contacts for the first time: when they are in
 * the database, how much memory it takes, and how long a click waits meanwhile.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { DavServer } from '../dav-server';
import { engineAccount, removeEngineProgram, startEngine } from '../engine';
import { startMailServer } from '../mail-server';
import { fillMailbox } from '../mailbox/mailbox';
import { print } from './figures';

const EVENTS = 5000;
const CONTACTS = 10_000;
const BETWEEN_CLICKS = 200;

const mail = await startMailServer();
const [{ email }] = mail.accounts;
fillMailbox(mail.mailbox(email), { email, messages: 100 });
const dav = await DavServer.start();
await dav.give(email, 'work', { kind: 'calendar', name: 'Work', objects: events() });
await dav.give(email, 'friends', { kind: 'contacts', name: 'Friends', objects: cards() });
// The first time, the server notes all of its files, one by one on the disk. That takes longer than the rest.
const listing = '<propfind xmlns="DAV:"><prop><getetag/><sync-token/></prop></propfind>';
for (const path of ['work', 'friends'])
  await dav.request('PROPFIND', `/${email}/${path}/`, listing);

const configDir = await mkdtemp(join(tmpdir(), 'quenby-bench-'));
const account = engineAccount(mail, undefined, { dav_url: dav.url });
const engine = await startEngine({ configDir, account });
await engine.waitForObject('Thread');
const before = await workOf(engine.pid);
const start = performance.now();
const database = new Sqlite(join(configDir, 'larchfield.db'), { readonly: true });
const counts = database.prepare(
  `SELECT (SELECT COUNT(*) FROM Event) AS events,
    (SELECT COUNT(*) FROM Contact WHERE source = 'carddav') AS contacts`,
);
const waits: number[] = [];
for (;;) {
  const { events, contacts } = counts.get() as { events: number; contacts: number };
  if (events >= EVENTS && contacts >= CONTACTS) break;
  await new Promise(resolve => setTimeout(resolve, BETWEEN_CLICKS));
  waits.push(await click());
  engine.lines.splice(0);
}
print('calendars: all events and contacts read', { milliseconds: performance.now() - start });
// Without what the mail server, the one for calendars and other programs take meanwhile.
print('calendars: work of the engine itself', {
  milliseconds: (await workOf(engine.pid)) - before,
});
const status = await readFile(`/proc/${engine.pid}/status`, 'utf8');
print('calendars: peak memory', { megabytes: Number(/VmHWM:\s+(\d+)/.exec(status)![1]) / 1000 });
print('calendars: the slowest click shown within', { milliseconds: Math.max(...waits) });

database.close();
await engine.kill();
await Promise.all([mail.stop(), dav.stop()]);
await rm(configDir, { recursive: true });
await removeEngineProgram();

/** Milliseconds that the process has been on a processor. */
async function workOf(pid: number): Promise<number> {
  const fields = (await readFile(`/proc/${pid}/stat`, 'utf8')).split(') ')[1]!.split(' ');
  return (Number(fields[11]) + Number(fields[12])) * 10;
}

/** Stars a conversation. Resolves when the client hears of it. */
async function click(): Promise<number> {
  const { id, starred } = database
    .prepare('SELECT id, starred FROM Thread ORDER BY lastMessageReceivedTimestamp DESC LIMIT 1')
    .get() as { id: string; starred: number };
  const clicked = performance.now();
  const task = engine.queue('ChangeStarredTask', { threadIds: [id], starred: !starred });
  await engine.waitForObject('Task', (row: { id: string }) => row.id === task);
  return performance.now() - clicked;
}

/** One in 25 repeats without an end. */
function events(): Record<string, string> {
  const first = Date.now() - 500 * 86_400_000;
  const texts = Array.from({ length: EVENTS }, (_, index) => {
    const day = new Date(first + Math.floor(index / 5) * 86_400_000);
    const date = day.toISOString().slice(0, 10).replaceAll('-', '');
    const text = `BEGIN:VCALENDAR\r\nVERSION:2.0\r\nPRODID:-//example//EN\r\nBEGIN:VEVENT
UID:event${index}\r\nDTSTAMP:20260101T000000Z\r\nSUMMARY:Meeting ${index}
DTSTART;TZID=Europe/Berlin:${date}T${String(9 + (index % 8)).padStart(2, '0')}0000
DURATION:PT45M${index % 25 === 0 ? '\r\nRRULE:FREQ=WEEKLY' : ''}
DESCRIPTION:${'What we talk about. '.repeat(10)}\r\nEND:VEVENT\r\nEND:VCALENDAR\r\n`;
    return [`event${index}.ics`, text.replace(/\r?\n/g, '\r\n')];
  });
  return Object.fromEntries(texts);
}

function cards(): Record<string, string> {
  const texts = Array.from({ length: CONTACTS }, (_, index) => [
    `card${index}.vcf`,
    `BEGIN:VCARD\r\nVERSION:3.0\r\nUID:card${index}\r\nN:Miller;Kim ${index};;;\r\nFN:Kim ${index} Miller\r\nEMAIL:kim${index}@example.org\r\nTEL:+49 30 ${index}\r\nEND:VCARD\r\n`,
  ]);
  return Object.fromEntries(texts);
}
