import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { engineAccount, startEngine, type TestEngine } from '../../testing/engine';
import { startMailServer, type MailServer } from '../../testing/mail-server';
import type { FolderJSON, MessageJSON, ThreadJSON } from '../model-json';

let server: MailServer;
let configDir: string;
let engine: TestEngine | undefined;

beforeEach(async () => {
  server = await startMailServer();
  configDir = await mkdtemp(join(tmpdir(), 'drovan-'));
});

afterEach(async () => {
  await engine?.kill();
  await server.stop();
  await rm(configDir, { recursive: true });
});

const mail = (subject: string, hour: number, more = '') =>
  `From: Ben <ben@example.org>\r\nTo: ann@example.org\r\nSubject: ${subject}\r\n` +
  `Date: Mon, 05 Jan 2026 ${hour}:00:00 +0000\r\nMessage-ID: <${hour}@example.org>\r\n${more}\r\n` +
  'Hello Ann\r\n';

it('shows folders, conversations and, when asked, texts', async () => {
  server.deliver('ann@example.org', mail('Lunch', 10));
  server.deliver('ann@example.org', mail('Re: Lunch', 11, 'References: <10@example.org>\r\n'));
  engine = await startEngine({ configDir, account: engineAccount(server) });

  const folder = await engine.waitForObject<FolderJSON>('Folder', ({ role }) => role === 'inbox');
  expect(folder.localStatus.syncedMinUID).toBeGreaterThanOrEqual(1);
  const thread = await engine.waitForObject<ThreadJSON>('Thread');
  expect(thread).toMatchObject({ subject: 'Lunch', unread: true, inAllMail: true });

  const database = new Sqlite(join(configDir, 'larchfield.db'), { readonly: true });
  const messages = database
    .prepare('SELECT data FROM Message WHERE threadId = ?')
    .all(thread.id)
    .map(row => JSON.parse((row as { data: string }).data) as MessageJSON);
  database.close();
  expect(messages.map(({ subject }) => subject).sort()).toEqual(['Lunch', 'Re: Lunch']);

  engine.send({ type: 'need-bodies', ids: [messages[0].id] });
  const answer = await engine.waitForObject<{ id: string; body?: string }>(
    'Message',
    ({ id, body }) => id === messages[0].id && body !== undefined,
  );
  expect(answer.body).toBe('Hello Ann\n');
});
