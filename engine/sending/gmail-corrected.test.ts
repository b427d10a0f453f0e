import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { MessageJSON } from '../model-json';

const bed = new EngineBed({ gmail: {} });
const DRAFTS = '[Gmail]/Drafts';
const SOON = { timeout: 60_000, interval: 300 };
/** In seconds, beyond all tests. */
const LATER = 4e9;
const lunch = (id: string, text: string) =>
  letter('Lunch', {
    headers: [`Message-ID: <${id}>`, 'From: ann@example.org', 'To: ben@example.org'],
    text,
  });

/** A draft that the engine has read from the server. */
async function openDraft() {
  bed.server.deliver('ann@example.org', lunch('draft@example.org', 'At noon?'), DRAFTS);
  const engine = await bed.start();
  const row = await engine.waitForObject<MessageJSON>('Message', undefined, 30_000);
  engine.send({ type: 'need-bodies', ids: [row.id] });
  await engine.waitForObject('Message', message => !!message['body'], 30_000);
  return { engine, draft: { ...row, body: 'At noon?' } };
}

async function scheduledDraft() {
  const { engine, draft } = await openDraft();
  const owner = { modelId: draft.id, modelClassName: 'message', pluginId: 'send-later' };
  await engine.perform('SyncbackMetadataTask', { ...owner, value: { expiration: LATER } });
  // The server hears of it at once.
  const isSaid = () =>
    bed.otherProgram(async program => {
      await program.mailboxOpen(DRAFTS);
      const drafts = await program.fetchAll('1:*', { headers: ['X-Quenby-Send-Later'] });
      return drafts.map(({ headers }) => `${headers}`.includes(`: ${LATER} `));
    });
  await expect.poll(isSaid, SOON).toEqual([true]);
  return { engine, draft };
}

const correctOnTelephone = () =>
  bed.otherProgram(async telephone => {
    await telephone.mailboxOpen(DRAFTS);
    const former = (await telephone.search({ all: true }, { uid: true })) || [];
    await telephone.append(DRAFTS, lunch('telephone@example.org', 'At one?'), ['\\Draft']);
    await telephone.messageDelete(former, { uid: true });
  });

// Gmail keeps among all mail what is removed from the drafts.
const places = () =>
  bed.stored<MessageJSON>('Message').map(({ hMsgId, folder }) => `${hMsgId} in ${folder.role}`);
const CORRECTED = ['draft@example.org in all', 'telephone@example.org in drafts'];

it.each([
  ['corrected', true],
  ['just corrected, which nobody here has heard of', false],
])(
  'does not send the former words of a draft that a telephone has %s at Gmail',
  async (_, isKnown) => {
    const { engine, draft } = await (isKnown ? scheduledDraft() : openDraft());
    await correctOnTelephone();
    if (isKnown) {
      engine.send({ type: 'wake-workers' });
      await expect.poll(places, SOON).toEqual(CORRECTED);
    }
    const { error } = await engine.perform('SendDraftTask', { draft });
    expect([error, bed.server.received]).toMatchObject([{ debuginfo: 'ErrorDraftGone' }, []]);
  },
  120_000,
);

it('has the draft leave at Gmail that a telephone has put in the place of a scheduled one', async () => {
  const { engine } = await scheduledDraft();
  await correctOnTelephone();
  engine.send({ type: 'wake-workers' });
  const moments = () =>
    bed
      .stored<MessageJSON>('Message')
      .map(({ hMsgId, metadata }) => [hMsgId, metadata[0]?.value?.['expiration']]);
  const passedOn = [
    ['draft@example.org', undefined],
    ['telephone@example.org', LATER],
  ];
  await expect.poll(moments, SOON).toEqual(passedOn);
  expect(places()).toEqual(CORRECTED);
  expect(engine.lines.filter(({ type }) => type === 'metadata-expiration')).toEqual([]);
}, 120_000);
