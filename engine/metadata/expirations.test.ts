import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { readAccountLine } from '../account';
import { MailDatabase } from '../database/mail-database';
import { migrate } from '../database/migrate';
import { DeltaPrinter, type Delta } from '../deltas';
import { ClientOutput } from '../line-protocol';
import { MailStore } from '../mail/mail-store';
import type { MessageJSON } from '../model-json';
import { StateFile } from '../state-file';
import { Expirations } from './expirations';
import { metadataTables, StoredMetadata } from './stored-metadata';

const DAY = 86_400;
const account = readAccountLine('{"id":"a1","emailAddress":"ann@example.org","settings":{}}');
const draft = {
  ...{ id: 'd1', aid: 'a1', hMsgId: 'd1@x', threadId: 't1', subject: 'Later', draft: true },
  ...{ to: [], cc: [], bcc: [], from: [], replyTo: [], files: [], events: [], metadata: [] },
  ...{ date: 1, unread: false, starred: false, snippet: '', __cls: 'Message' },
  folder: { id: 'f1', aid: 'a1', role: 'drafts', path: 'Drafts', __cls: 'Folder' },
} as MessageJSON;

let folder: string;
let state: StateFile;
let store: MailStore;
let expirations: Expirations;
let version = 0;
const told: Delta[] = [];
const log = { write: vi.fn() };
let mailReadAt = 0;
const server = { isUp: true };

/** The engine's start; a second one finds what the first has stored. */
function start(): void {
  const metadata = new StoredMetadata(state);
  const output = Object.assign(Object.create(ClientOutput.prototype) as ClientOutput, {
    printPieces(pieces: readonly string[]) {
      const line = JSON.parse(pieces.join('')) as Delta;
      if (line.type === 'metadata-expiration') told.push(line);
    },
  });
  const printer = new DeltaPrinter(output);
  store = new MailStore(store?.database ?? MailDatabase.open(folder), account, metadata, printer);
  expirations = new Expirations({ metadata, store, server, log: log as never }, () => mailReadAt);
  expirations.start();
}

function schedule(expiration: number | null): void {
  const { metadata } = store;
  store.change('now', change => {
    const value = { expiration };
    metadata.save({ class: 'Message', owner: 'd1' }, { pluginId: 'later', v: ++version, value });
    change.saveMessage({ ...draft, metadata: metadata.ofMessage('d1') });
  });
}

const now = () => Date.now() / 1000;

const sleep = (days: number) => vi.setSystemTime(Date.now() + days * DAY * 1000);

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'expirations-'));
  state = await StateFile.open(join(folder, 'state'), metadataTables);
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 1) });
  start();
  migrate(store.database, () => undefined);
});

afterEach(() => {
  expirations.end();
  vi.useRealTimers();
  told.length = 0;
  log.write.mockClear();
  store.database.close();
  state.close();
  store = undefined!;
  rmSync(folder, { recursive: true });
});

it('tells once, and never early', () => {
  schedule(now() + 30);
  vi.advanceTimersByTime(30_000);
  expect(told).toEqual([]);
  vi.advanceTimersByTime(1000);
  expect(told).toMatchObject([{ modelClass: 'Message', modelJSONs: [{ id: 'd1' }] }]);
  vi.advanceTimersByTime(60_000);
  expect(told).toHaveLength(1);
});

it('waits for 40 days, asleep for most of them', () => {
  schedule(now() + 40 * DAY);
  vi.advanceTimersByTime(60_000);
  vi.setSystemTime(Date.now() + 39 * DAY * 1000);
  vi.advanceTimersByTime(60_000);
  expect(told).toEqual([]);
  vi.setSystemTime(Date.now() + 2 * DAY * 1000);
  vi.advanceTimersByTime(20_000);
  expect(told).toHaveLength(1);
});

it.each([
  ['just set', 0],
  ['left by an earlier engine', 10_000],
])('keeps nothing waiting that was %s when the clock is set back', (_when, pause) => {
  schedule(now() + 5);
  vi.advanceTimersByTime(pause);
  expirations.end();
  told.length = 0;
  start();
  vi.setSystemTime(Date.now() - DAY * 1000);
  vi.advanceTimersByTime(20_000);
  expect(told).toHaveLength(1);
  const [{ value }] = (told[0]!.modelJSONs[0] as MessageJSON).metadata;
  expect(value!['expiration']).toBeLessThan(now());
});

it('counts a changed moment as a new one, and a moment that is past already', () => {
  schedule(now() + 5);
  schedule(now() + 30);
  vi.advanceTimersByTime(10_000);
  expect(told).toEqual([]);
  schedule(now());
  vi.advanceTimersByTime(200);
  expect(told).toHaveLength(1);
  schedule(null);
  vi.advanceTimersByTime(60_000);
  expect(told).toHaveLength(1);
});

it('tells again what nobody has acted on, once the next client can hear it', () => {
  schedule(now() + 5);
  vi.advanceTimersByTime(10_000);
  expirations.end();
  start();
  vi.advanceTimersByTime(14_000);
  expect(told).toHaveLength(1);
  vi.advanceTimersByTime(60_000);
  expect(told).toHaveLength(2);
});

it('does not schedule again what was undone, when an older draft is saved late', () => {
  schedule(now() + 5);
  const late = { pluginId: 'later', v: version, value: { expiration: now() + 5 } };
  schedule(null);
  store.metadata.save({ class: 'Message', owner: 'd1' }, late);
  expect(store.metadata.ofMessage('d1')).toMatchObject([{ value: { expiration: null } }]);
});

it('finds a moment that the database has lost in a power cut', () => {
  schedule(now() + 5);
  store.change('now', change => change.saveMessage({ ...draft, metadata: [] }));
  vi.advanceTimersByTime(10_000);
  expect(told).toMatchObject([{ modelJSONs: [{ metadata: [{ pluginId: 'later' }] }] }]);
});

it('has no draft leave out of the trash, nor once it has been taken out of there', () => {
  const owner = { class: 'Message', owner: 'd1' } as const;
  const lieIn = (role: 'trash' | 'drafts') =>
    store.change('now', change => {
      const metadata = store.metadata.ofMessage('d1');
      change.saveMessage({ ...draft, metadata, folder: { ...draft.folder, role } });
    });
  store.metadata.save(owner, { pluginId: 'send-later', v: 1, value: { expiration: now() + 5 } });
  lieIn('trash');
  vi.advanceTimersByTime(30_000);
  lieIn('drafts');
  vi.advanceTimersByTime(30_000);
  expect(told).toEqual([]);
  expect(store.message('d1')!.metadata).toMatchObject([{ v: 2, value: { expiration: null } }]);
  const why = 'The moment of Message d1 send-later has passed, but its draft is in the trash';
  expect(log.write.mock.calls).toEqual([[why]]);
});

const readMail = () => (mailReadAt = performance.now());
const putToSleep = () =>
  store.change('now', change => {
    const folder = { ...draft.folder, id: 'f2', role: 'snoozed', path: 'Snoozed' } as const;
    change.saveMessage({ ...draft, draft: false, folder });
  });
const loseLine = () => {
  server.isUp = false;
  vi.advanceTimersByTime(5 * 60_000);
  server.isUp = true;
};

it.each([
  ['send-reminders', 'a sleep', () => sleep(2), 'the mail was read', readMail, 20_000],
  ['send-reminders', 'an outage', loseLine, 'the mail was read', readMail, 20_000],
  ['thread-snooze', 'a sleep', () => sleep(2), 'it has waited long', () => {}, 11 * 60_000],
  // Another device has told of it before it could move the mail.
  ['thread-snooze', 'a look', readMail, 'the mail sleeps', () => putToSleep(), 20_000],
])('tells of %s after %s once %s', (pluginId, event, happen, _news, read, wait) => {
  readMail();
  schedule(now() + 240);
  store.change('now', change => {
    const value = { expiration: now() + 240 };
    store.metadata.save({ class: 'Thread', owner: 'd1@x' }, { pluginId, v: 1, value });
    const knowThread = 'INSERT INTO EngineReference (accountId, headerMessageId, threadId)';
    change.database.run(`${knowThread} VALUES ('a1', 'd1@x', 't1')`);
    change.sumThread('t1');
  });
  vi.advanceTimersByTime(60_000);
  if (pluginId === 'thread-snooze' && event !== 'a look') putToSleep();
  happen();
  vi.advanceTimersByTime(240_000);
  // What waits for no news must not wait with it.
  expect(told).toMatchObject([{ modelClass: 'Message' }]);
  read();
  vi.advanceTimersByTime(wait);
  expect(told).toMatchObject([{ modelClass: 'Message' }, { modelClass: 'Thread' }]);
});
