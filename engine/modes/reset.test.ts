import { mkdir, readFile, readdir, stat, utimes, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { File } from '../../app/src/flux/models/file';
import { clientDraft } from '../../testing/client-draft';
import { engineAccount, startEngine } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import { cachedFilePath } from '../bodies/cached-files';
import { MailDatabase } from '../database/mail-database';
import type { FileJSON, MessageJSON, TaskJSON, ThreadJSON } from '../model-json';
import { StateFile, stateFilePath } from '../state-file';
import { stateTables } from '../state-tables';
import { deleteMail } from './delete-mail';

const bed = new EngineBed();

/** As the program starts with these accounts in its settings. */
const startWith = (...accounts: readonly object[]) => startWithSettings({ accounts });

async function startWithSettings(settings: object): Promise<void> {
  await writeFile(join(bed.configDir, 'config.json'), JSON.stringify({ '*': settings }));
  const engine = await startEngine({ configDir: bed.configDir, mode: 'migrate' });
  expect(await engine.ended).toMatchObject({ code: 0, final: '{}', standardError: '' });
}

it('waits for the running engine and leaves the other account alone', async () => {
  const [ann, ben] = bed.server.accounts.map(account => engineAccount(bed.server, account));
  for (const { emailAddress } of [ann, ben]) bed.server.deliver(emailAddress, letter('Lunch'));
  const running = await bed.start(ann);
  await Promise.all([
    running.waitForObject('Thread'),
    bed.start(ben).then(engine => engine.waitForObject('Thread')),
  ]);

  const reset = await bed.start(ann, 'reset');
  await new Promise(resolve => setTimeout(resolve, 300));
  expect(bed.stored('Thread')).toHaveLength(2);
  await running.kill();
  expect(await reset.ended).toMatchObject({ code: 0, final: '{}', standardError: '' });
  expect(bed.stored<ThreadJSON>('Thread').map(({ aid }) => aid)).toEqual([ben.id]);

  await (await bed.start(ann)).waitForObject('Thread');
});

describe('cut off in the middle', () => {
  const LETTERS = 300; // more than go in one step
  const accountId = 'annexampleorg';
  const messages = () => bed.stored('Message').length;

  beforeEach(async () => {
    for (let i = 0; i < LETTERS; i++) bed.server.deliver('ann@example.org', letter(`Letter ${i}`));
    const engine = await bed.start();
    await expect.poll(messages, { timeout: 20_000 }).toBe(LETTERS);
    await engine.kill();

    const { configDir } = bed;
    const state = await StateFile.open(stateFilePath(configDir, accountId), stateTables);
    const database = MailDatabase.open(configDir);
    const write = database.write.bind(database);
    vi.spyOn(database, 'write').mockImplementation((work, isUrgent) => {
      if (messages() < LETTERS) throw new Error('killed');
      return write(work, isUrgent);
    });
    await expect(deleteMail({ configDir, accountId, state, database })).rejects.toThrow('killed');
    database.close();
    state.close();
  });

  it('lets the next engine read all mail again', async () => {
    await bed.start();
    await expect.poll(messages, { timeout: 20_000 }).toBe(LETTERS);
  });

  it.each([
    ['one of several', { accounts: [{ id: 'ben' }] }],
    ['the only one', { accounts: [], accountsBeingRemoved: [{ id: accountId }] }],
  ])('is done at the next start when %s has been removed', async (_, settings) => {
    await startWith(); // the settings were reset, and the account may come back
    expect(messages()).toBeGreaterThan(0);
    await startWithSettings(settings);
    expect(messages()).toBe(0);
    // Whoever gets the computer could read them there.
    const file = await readFile(join(bed.configDir, 'larchfield.db'), 'latin1');
    if (settings.accounts.length === 0) expect(file).not.toContain('Letter 1');
  });
});

it.each([
  ['by a reset', async () => void (await (await bed.start(undefined, 'reset')).ended)],
  // Which was cut off, and the account comes back later.
  ['by the removal of its account', () => startWith({ id: 'ben' })],
  // The client deletes the whole database then.
  ['by the removal of the only account', () => bed.deleteDatabase().then(() => startWith())],
])('turns mail that waits to be sent into a draft %s', async (_how, forget) => {
  const { network } = bed.server.smtp;
  network.offline = true;
  const engine = await bed.start();
  await engine.waitForObject('Folder');
  const draft = clientDraft('annexampleorg', { subject: 'Not yet' });
  engine.queue('SendDraftTask', { draft });
  await engine.waitForObject<TaskJSON>('Task', ({ status }) => status === 'remote');
  await engine.kill();
  await forget();

  network.offline = false;
  const second = await bed.start();
  const restored = await second.waitForObject<MessageJSON>('Message');
  expect(restored).toMatchObject({ subject: 'Not yet', draft: true, hMsgId: draft['hMsgId'] });
  expect(bed.server.received).toEqual([]);
});

it.each([
  ['keeps', 'reset', async () => void (await (await bed.start(undefined, 'reset')).ended), 9],
  ['ends', 'removed', () => bed.deleteDatabase().then(() => startWith()), undefined],
])('%s a schedule whose moment has passed when the account was %s', async (_, __, forget, left) => {
  const engine = await bed.start();
  const item = { pluginId: 'send-later', v: 1, value: { expiration: 9 }, __cls: 'PluginMetadata' };
  const draft = { ...clientDraft('annexampleorg'), metadata: [item] };
  await engine.perform('SyncbackDraftTask', { draft });
  await engine.kill();
  await forget();
  const { metadata } = await (await bed.start()).waitForObject<MessageJSON>('Message');
  expect(metadata[0]!.value?.['expiration']).toBe(left);
});

it('leaves of a removed account what no server has, and after a month nothing', async () => {
  const saveFile = async (id: string) => {
    const file = new File({ id, filename: 'menu.pdf', size: 4 });
    const path = cachedFilePath(bed.configDir, file.toJSON() as unknown as FileJSON);
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, 'menu');
    return file;
  };
  const headers = ['MIME-Version: 1.0', 'Content-Disposition: attachment; filename=map.txt'];
  bed.server.deliver('ann@example.org', letter('Map', { headers }));
  const engine = await bed.start();
  const [drafted, waiting, sent] = await Promise.all(['drafted', 'waiting', 'sent'].map(saveFile));
  const send = (file: File) => clientDraft('annexampleorg', { files: [file] });
  await engine.perform('SendDraftTask', { draft: send(sent!) });
  await expect.poll(() => bed.onServer('Sent'), { timeout: 20_000 }).toHaveLength(1);
  await engine.perform('SyncbackDraftTask', { draft: send(drafted!) });
  await expect.poll(() => bed.onServer('Drafts'), { timeout: 20_000 }).toHaveLength(1);
  bed.server.smtp.network.offline = true;
  engine.queue('SendDraftTask', { draft: send(waiting!) });
  await engine.waitForObject<TaskJSON>('Task', ({ status }) => status === 'remote');
  const left = async () => {
    const names = await readdir(bed.configDir, { recursive: true, withFileTypes: true });
    return names.flatMap(entry => (entry.isFile() ? join(entry.parentPath, entry.name) : []));
  };
  const files = async () =>
    (await left()).filter(path => path.includes('/files/')).map(path => basename(dirname(path)));
  await expect.poll(async () => (await files()).length, { timeout: 20_000 }).toBe(4);
  await engine.kill();
  await (
    await bed.start(undefined, 'reset')
  ).ended;
  expect((await files()).sort()).toEqual(['drafted', 'waiting']);
  await bed.deleteDatabase();

  // The first start notes the removal, and the others leave the notes alone.
  await startWith();
  const aMonthAgo = Date.now() / 1000 - 31 * 86_400;
  await utimes(stateFilePath(bed.configDir, 'annexampleorg'), aMonthAgo, aMonthAgo);
  await startWith();
  expect((await left()).map(path => basename(path)).sort()).toEqual([
    'config.json',
    'larchfield.db',
  ]);
}, 90_000);

it('makes a database that windows can open, for its owner alone', async () => {
  const folder = join(bed.configDir, 'fresh');
  await mkdir(folder);
  const engine = await startEngine({ configDir: folder, mode: 'migrate' });
  expect(await engine.ended).toMatchObject({ code: 0, final: '{}', standardError: '' });

  const path = join(folder, 'larchfield.db');
  expect((await stat(path)).mode & 0o777).toBe(0o600);
  const window = new Sqlite(path, { readonly: true });
  expect(window.pragma('journal_mode = WAL', { simple: true })).toBe('wal');
  expect(window.prepare('SELECT * FROM Thread').all()).toEqual([]);
  window.close();
});
