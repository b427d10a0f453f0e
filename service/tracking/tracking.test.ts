import { readdirSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { placesOf } from '../../app/src/config/service-places';
import { clientDraft, person } from '../../testing/client-draft';
import { engineAccount, removeEngineProgram, startEngine } from '../../testing/engine';
import { ServiceBed } from '../../testing/service-bed';
import type { Service } from '../service';
import { Tracking } from './tracking';

const bed = new ServiceBed();
const [OPEN, LINK] = ['a'.repeat(22), 'b'.repeat(22)];
const url = 'https://example.org/menu/Köln?a=1&b=2';
const marks = (tokens: readonly string[]) => [
  {
    pluginId: 'open-tracking',
    v: 1,
    value: { open_count: 0, open_data: [], tracking_token: tokens[0] },
    __cls: 'PluginMetadata',
  },
  {
    pluginId: 'link-tracking',
    v: 1,
    value: {
      tracking_token: tokens[1],
      links: [{ url, redirect_url: '', click_count: 0, click_data: [] }],
    },
    __cls: 'PluginMetadata',
  },
];
const follow = (path: string, recipient = '', method = 'GET') =>
  fetch(
    `http://${placesOf(bed.site).trackingHost}${path}?recipient=${encodeURIComponent(btoa(recipient))}`,
    {
      method,
      redirect: 'manual',
    },
  );

it('leads readers on while there is no room to count them', () => {
  const told = {
    withToken: () => ({ value: { links: [{ url, click_count: 0, click_data: [] }] } }),
    save() {
      throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
    },
  };
  const tracking = new Tracking({ told } as unknown as Service);
  expect(tracking.follow(LINK, 0, undefined, true)).toBe(url);
});

it('tells apart who has opened a message and followed its link', async () => {
  const reader = await bed.stream(bed.ann);
  const draft = clientDraft(await bed.mailboxOf(bed.ann), {
    to: [person('Ben'), person('Cleo')],
  });
  const task = { draft: { ...draft, metadata: marks([OPEN, LINK]) } };
  await reader.endOf(await bed.queue(bed.ann, 'SendDraftTask', task));

  for (const recipient of ['Ben@example.org', 'cleo@example.org', 'eve@example.org']) {
    const picture = await follow(`/o/${OPEN}.png`, recipient);
    expect([picture.status, picture.headers.get('cache-control')]).toEqual([200, 'no-store']);
  }
  await follow(`/o/${OPEN}.png`, 'ben@example.org', 'HEAD');
  const link = await follow(`/link/${LINK}/0`, 'cleo@example.org');
  expect([link.status, link.headers.get('location')]).toEqual([
    302,
    'https://example.org/menu/K%C3%B6ln?a=1&b=2',
  ]);

  const valueOf = (message: any, name: string) =>
    message.metadata?.find(({ pluginId }: any) => pluginId === name)?.value;
  const message = await reader.object(
    'Message',
    each =>
      valueOf(each, 'open-tracking')?.open_count === 3 &&
      valueOf(each, 'link-tracking')?.links[0].click_count === 1,
  );
  const timestamp = expect.any(Number);
  expect(valueOf(message, 'open-tracking').open_data).toEqual([
    { recipient: 'Ben@example.org', timestamp },
    { recipient: 'cleo@example.org', timestamp },
    { timestamp },
  ]);
  expect(valueOf(message, 'link-tracking').links[0].click_data).toEqual([
    { recipient: 'cleo@example.org', timestamp },
  ]);
  reader.close();
}, 40_000);

it.each([
  [`/o/${'z'.repeat(22)}.png`, 200],
  ['/o/short.png', 404],
  [`/link/${'z'.repeat(22)}/0`, 404],
  [`/link/${LINK}/1`, 404],
  ['/v1/accounts', 421],
])('answers %s with %i', async (path, status) => {
  const response = await follow(path);
  expect([response.status, response.headers.get('location')]).toEqual([status, null]);
});

it('answers readers also when a client has told nonsense of a message', async () => {
  const value = { tracking_token: 'e'.repeat(22), open_data: 5, links: { 0: null } };
  const body = { objectType: 'message', version: 1, value };
  await bed.ask('POST /metadata/own/m1/link-tracking', { as: bed.ann, body });
  expect((await follow(`/o/${value.tracking_token}.png`)).status).toBe(200);
  expect((await follow(`/link/${value.tracking_token}/0`)).status).toBe(404);
});

it('counts for mail that a desktop sends from an account of its own', async () => {
  const configDir = await mkdtemp(`${tmpdir()}/drovan-`);
  const account = engineAccount(bed.mail, bed.mail.accounts[1]);
  const service = { address: bed.site, token: bed.ben.token };
  const engine = await startEngine({ configDir, account, service });
  try {
    await engine.waitForObject('Folder');
    const draft = clientDraft(account.id, { from: [person('Ben')], to: [person('Ann')] });
    const tokens = ['c'.repeat(22), 'd'.repeat(22)];
    const perRecipientBodies = { self: 'Plain', 'ann@example.org': 'Marked' };
    const task = { draft: { ...draft, metadata: marks(tokens) }, perRecipientBodies };
    expect((await engine.perform('SendDraftTask', task)).error).toBeUndefined();
    await follow(`/o/${tokens[0]}.png`, 'ann@example.org');
    const isCounted = ({ metadata }: any) =>
      metadata.some(({ value }: any) => value?.open_data?.[0]?.recipient === 'ann@example.org');
    expect(await engine.waitForObject('Message', isCounted)).toMatchObject({ draft: false });
  } finally {
    await engine.kill('SIGKILL');
    await rm(configDir, { recursive: true, force: true });
    await removeEngineProgram();
  }
}, 60_000);

it('leads on from mail of a mailbox that is gone, and brings nothing of it back', async () => {
  const folder = join(bed.dataFolder, 'mail', await bed.mailboxOf(bed.ann));
  await bed.run(['mailbox', 'ann@example.org', '--not-for', 'ann@example.org'], '');
  await bed.stop();
  await bed.start();
  // What no server has waits for the mailbox to come back.
  const isMailGone = () => readdirSync(folder).every(name => name.endsWith('.state'));
  await expect.poll(isMailGone).toBe(true);
  expect((await follow(`/link/${LINK}/0`)).status).toBe(302);
  await new Promise(resolve => setTimeout(resolve, 4000));
  expect(isMailGone()).toBe(true);
}, 30_000);
