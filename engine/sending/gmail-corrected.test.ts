import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { MessageJSON } from '../model-json';

const bed = new EngineBed({ gmail: {} });
const DRAFTS = '[Gmail]/Drafts';
const SOON = { timeout: 30_000, interval: 300 };
const lunch = (id: string, text: string) =>
  letter('Lunch', {
    headers: [`Message-ID: <${id}>`, 'From: ann@example.org', 'To: ben@example.org'],
    text,
  });

it('does not send the former words of a draft that a telephone has corrected at Gmail', async () => {
  bed.server.deliver('ann@example.org', lunch('draft@example.org', 'At noon?'), DRAFTS);
  const engine = await bed.start();
  const row = await engine.waitForObject<MessageJSON>('Message', undefined, 30_000);
  engine.send({ type: 'need-bodies', ids: [row.id] });
  await engine.waitForObject('Message', message => !!message['body'], 30_000);
  const owner = { modelId: row.id, modelClassName: 'message', pluginId: 'send-later' };
  await engine.perform('SyncbackMetadataTask', { ...owner, value: { expiration: 4e9 } });
  await expect.poll(async () => (await bed.onServer(DRAFTS)).length, SOON).toBe(1);
  await bed.otherProgram(async telephone => {
    await telephone.mailboxOpen(DRAFTS);
    const former = (await telephone.search({ all: true }, { uid: true })) || [];
    await telephone.append(DRAFTS, lunch('telephone@example.org', 'At one?'), ['\\Draft']);
    await telephone.messageDelete(former, { uid: true });
  });
  engine.send({ type: 'wake-workers' });
  const places = () =>
    bed.stored<MessageJSON>('Message').map(({ hMsgId, folder }) => `${hMsgId} in ${folder.role}`);
  // Gmail keeps there what is removed from the drafts.
  await expect
    .poll(places, SOON)
    .toEqual(['draft@example.org in all', 'telephone@example.org in drafts']);
  const { error } = await engine.perform('SendDraftTask', { draft: { ...row, body: 'At noon?' } });
  expect([error, bed.server.received]).toMatchObject([{ debuginfo: 'ErrorDraftGone' }, []]);
}, 120_000);
