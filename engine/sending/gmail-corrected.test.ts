import { expect, it } from 'vitest';
import { EngineBed } from '../../testing/engine-bed';
import { LATER, laptopWithDraft, lunch, saveOnTelephone, schedule } from '../../testing/telephone';
import type { MessageJSON } from '../model-json';

const bed = new EngineBed({ gmail: {} });
const DRAFTS = '[Gmail]/Drafts';
const SOON = { timeout: 60_000, interval: 300 };
const correctOnTelephone = () =>
  saveOnTelephone(bed, () => lunch('telephone@example.org', 'At one?'), DRAFTS);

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
    const { laptop, draft } = await laptopWithDraft(bed, DRAFTS);
    if (isKnown) await schedule(bed, laptop, draft, LATER, DRAFTS);
    await correctOnTelephone();
    if (isKnown) {
      laptop.send({ type: 'wake-workers' });
      await expect.poll(places, SOON).toEqual(CORRECTED);
    }
    const { error } = await laptop.perform('SendDraftTask', { draft });
    expect([error, bed.server.received]).toMatchObject([{ debuginfo: 'ErrorDraftGone' }, []]);
  },
  120_000,
);

it('has the draft leave at Gmail that a telephone has put in the place of a scheduled one', async () => {
  const { laptop, draft } = await laptopWithDraft(bed, DRAFTS);
  await schedule(bed, laptop, draft, LATER, DRAFTS);
  await correctOnTelephone();
  laptop.send({ type: 'wake-workers' });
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
  expect(laptop.lines.filter(({ type }) => type === 'metadata-expiration')).toEqual([]);
}, 120_000);
