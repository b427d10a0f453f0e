import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { clientDraft } from '../../testing/client-draft';
import { engineAccount, startEngine, type TestEngine } from '../../testing/engine';
import { EngineBed } from '../../testing/engine-bed';
import type { MessageJSON } from '../model-json';

const bed = new EngineBed();
const WITHIN_UPLOAD = { timeout: 20_000, interval: 300 };

let otherConfigDir: string;
let other: TestEngine | undefined;

beforeEach(async () => {
  otherConfigDir = await mkdtemp(join(tmpdir(), 'drovan-'));
});
afterEach(async () => {
  await other?.kill('SIGKILL');
  await rm(otherConfigDir, { recursive: true });
});

/** A draft that both computers know, and that waits on the first one for its time. */
async function scheduled() {
  const engine = await bed.start();
  await engine.waitForObject('Folder');
  const schedule = { pluginId: 'send-later', v: 1, value: { expiration: 4e9 } };
  const draft = { ...clientDraft('annexampleorg'), metadata: [schedule] };
  await engine.perform('SyncbackDraftTask', { draft });
  await expect.poll(() => bed.onServer('Drafts'), WITHIN_UPLOAD).toHaveLength(1);
  other = await startEngine({ configDir: otherConfigDir, account: engineAccount(bed.server) });
  const there = await other.waitForObject<MessageJSON>('Message');
  return { engine, draft, there };
}

it('does not send a scheduled draft again that another computer has sent', async () => {
  const { engine, draft, there } = await scheduled();
  const sent = await other!.perform('SendDraftTask', { draft: { ...there, body: 'Shall we?' } });
  expect(sent.error).toBeUndefined();
  await expect.poll(() => bed.onServer('Drafts'), WITHIN_UPLOAD).toEqual([]);

  expect((await engine.perform('SendDraftTask', { draft })).error).toBeUndefined();
  expect(bed.server.received).toHaveLength(1);
}, 60_000);

it('does not send a scheduled draft that another computer has deleted', async () => {
  const { engine, draft, there } = await scheduled();
  await other!.perform('DestroyDraftTask', { messageIds: [there.id] });
  await expect.poll(() => bed.onServer('Drafts'), WITHIN_UPLOAD).toEqual([]);

  await engine.perform('SendDraftTask', { draft });
  expect(bed.server.received).toEqual([]);
}, 60_000);

it('sends a scheduled draft as it was last written on another computer', async () => {
  const { engine, draft, there } = await scheduled();
  const changed = { ...there, subject: 'Dinner', body: 'Shall we dine?' };
  await other!.perform('SyncbackDraftTask', { draft: changed });
  const subjects = async () => (await bed.onServer('Drafts')).map(({ subject }) => subject);
  await expect.poll(subjects, WITHIN_UPLOAD).toEqual(['Dinner']);

  expect((await engine.perform('SendDraftTask', { draft })).error).toBeUndefined();
  const [sent, ...others] = bed.server.received.map(({ message }) => `${message}`);
  expect(others).toEqual([]);
  expect(sent).toContain('Subject: Dinner');
  expect(sent).toContain('Shall we dine?');
  await expect.poll(subjects, WITHIN_UPLOAD).toEqual([]);
}, 60_000);
