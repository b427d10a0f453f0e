import { mkdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, it } from 'vitest';
import { clientDraft } from '../../testing/client-draft';
import { engineAccount, startEngine } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { MessageJSON, TaskJSON, ThreadJSON } from '../model-json';

const bed = new EngineBed();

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

it('turns mail that waits to be sent into a draft', async () => {
  const { network } = bed.server.smtp;
  network.offline = true;
  const engine = await bed.start();
  await engine.waitForObject('Folder');
  const draft = clientDraft('annexampleorg', { subject: 'Not yet' });
  engine.queue('SendDraftTask', { draft });
  await engine.waitForObject<TaskJSON>('Task', ({ status }) => status === 'remote');
  await engine.kill();
  await (
    await bed.start(undefined, 'reset')
  ).ended;

  network.offline = false;
  const second = await bed.start();
  const restored = await second.waitForObject<MessageJSON>('Message');
  expect(restored).toMatchObject({ subject: 'Not yet', draft: true, hMsgId: draft['hMsgId'] });
  expect(bed.server.received).toEqual([]);
});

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
