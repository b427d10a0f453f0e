import { setTimeout as pause } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { clientDraft } from '../../testing/client-draft';
import type { TestEngine } from '../../testing/engine';
import { EngineBed } from '../../testing/engine-bed';
import { LATER, lunch, saveOnTelephone, toldMoments } from '../../testing/telephone';
import type { MessageJSON } from '../model-json';

const bed = new EngineBed();
const SOON = { timeout: 40_000, interval: 300 };
const GONE = 'ErrorDraftGone';

type Draft = Record<string, unknown>;

/**
 * Saves the draft anew as telephones do. Nobody here has heard of it yet. Without a Message-ID the text alone changes: some
 * keep all headers.
 */
const rewriteOnTelephone = (messageId?: string) =>
  saveOnTelephone(bed, former =>
    messageId ? lunch(messageId, 'At one?') : former.replaceAll('Shall we meet?', 'At one?'),
  );

/** An engine, and a draft that is open in a window and lies on the server. */
async function openDraft(): Promise<{ engine: TestEngine; draft: Draft }> {
  const engine = await bed.start();
  const draft = clientDraft('annexampleorg');
  await engine.perform('SyncbackDraftTask', { draft });
  await expect.poll(() => bed.onServer('Drafts'), SOON).toHaveLength(1);
  return { engine, draft };
}

const sendLater = (engine: TestEngine, draft: Draft, v: number) => {
  const item = { pluginId: 'send-later', v, value: { expiration: LATER } };
  return engine.perform('SyncbackDraftTask', { draft: { ...draft, metadata: [item] } });
};

const moments = async () => (await toldMoments(bed)).map(moment => moment?.split(' ')[0]);

it.each([
  ['under another Message-ID', () => 'telephone@example.org', false],
  ['under the same one', ({ hMsgId }: Draft) => String(hMsgId), false],
  ['with the same headers', () => undefined, false],
  ['before somebody has written on here', () => 'telephone@example.org', true],
])(
  'schedules no former words of a draft that a telephone has just saved anew %s',
  async (_, nameOf, isWrittenOn) => {
    const { engine, draft } = await openDraft();
    await rewriteOnTelephone(nameOf(draft));
    if (isWrittenOn) {
      draft['body'] = '<p>Shall we meet? Bring the plans.</p>';
      await engine.perform('SyncbackDraftTask', { draft });
      await expect.poll(() => bed.onServer('Drafts'), SOON).toHaveLength(2);
    }
    await sendLater(engine, draft, 1);
    const { modelJSONs } = await engine.waitFor(
      ({ type }) => type === 'metadata-expiration',
      40_000,
    );
    const value = { expiration: null, sendFailed: true, error: GONE };
    expect(modelJSONs).toMatchObject([{ hMsgId: draft['hMsgId'], metadata: [{ value }] }]);
    await expect.poll(moments, SOON).toEqual([undefined, 'none']);
    const row = bed.stored<MessageJSON>('Message').find(({ hMsgId }) => hMsgId === draft['hMsgId']);
    expect(row).toMatchObject({ draft: true, metadata: [{ value }] });
    // Whoever has read that, and schedules it once more, wants it to leave.
    await sendLater(engine, draft, 3);
    await expect.poll(moments, SOON).toEqual([undefined, `${LATER}`]);
  },
  100_000,
);

it('keeps what was written on here while the server was asked', async () => {
  const { engine, draft } = await openDraft();
  const name = String(draft['hMsgId']);
  await rewriteOnTelephone(name);
  const { network } = bed.server.imap;
  network.latency = 1000;
  const isAsked = new Promise<void>(resolve => {
    network.beforeCommand = text => void (text.includes(name) && resolve());
  });
  await sendLater(engine, draft, 1);
  await isAsked;
  await sendLater(engine, { ...draft, body: '<p>Shall we meet? Bring the plans.</p>' }, 1);
  await engine.waitFor(({ type }) => type === 'metadata-expiration', 40_000);
  const row = bed.stored<MessageJSON>('Message').find(({ hMsgId }) => hMsgId === name);
  expect(row).toMatchObject({ snippet: 'Shall we meet? Bring the plans.' });
}, 100_000);

it('goes on with a schedule after the person has named another folder for drafts', async () => {
  const { engine, draft } = await openDraft();
  await engine.perform('SyncbackCategoryTask', { path: 'Written' });
  await engine.perform('ChangeRoleMappingTask', { path: 'Written', role: 'drafts' });
  await sendLater(engine, draft, 1);
  await expect.poll(() => bed.onServer('Written'), SOON).toHaveLength(1);
  const row = bed.stored<MessageJSON>('Message').find(({ hMsgId }) => hMsgId === draft['hMsgId']);
  expect(row).toMatchObject({ metadata: [{ value: { expiration: LATER } }] });
}, 100_000);

it('sends no former words by hand of a draft that a telephone has just saved under its Message-ID', async () => {
  const { engine, draft } = await openDraft();
  // Only then does the engine leave the folders alone for long enough: it looks at them once more after a few seconds.
  let heardAt = performance.now();
  bed.server.imap.network.beforeCommand = () => void (heardAt = performance.now());
  await expect.poll(() => performance.now() - heardAt, SOON).toBeGreaterThan(4000);
  await rewriteOnTelephone(String(draft['hMsgId']));
  const send = async () => (await engine.perform('SendDraftTask', { draft })).error?.debuginfo;
  expect([await send(), bed.server.received]).toEqual([GONE, []]);
  // Both show by now.
  engine.send({ type: 'wake-workers' });
  await expect.poll(() => bed.stored('Message'), SOON).toHaveLength(2);
  expect([await send(), bed.server.received.length]).toEqual([undefined, 1]);
  await expect.poll(() => bed.onServer('Sent'), SOON).toHaveLength(1);
  // The server lets go of the draft as soon.
  await pause(3000);
  expect(await bed.onServer('Drafts')).toHaveLength(1);
}, 60_000);
