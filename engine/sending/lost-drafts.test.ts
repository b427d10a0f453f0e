import type { ImapFlow } from 'imapflow';
import { expect, it } from 'vitest';
import { EngineBed } from '../../testing/engine-bed';
import { SettableClock } from '../../testing/settable-clock';
import {
  LATER,
  laptopWithDraft,
  lunch,
  saveOnTelephone,
  schedule,
  toldMoments,
} from '../../testing/telephone';
import type { MessageJSON } from '../model-json';

const bed = new EngineBed();
const SOON = { timeout: 30_000, interval: 300 };

const drafts = () =>
  bed
    .stored<MessageJSON>('Message')
    .filter(({ draft, folder }) => draft && folder.role === 'drafts')
    .map(({ hMsgId, metadata }) => [hMsgId, metadata[0]?.value?.['expiration']]);

/** A laptop on which a draft is to leave at that time, until a telephone does something with it. */
async function scheduled(
  expiration: number,
  onTelephone: (telephone: ImapFlow) => Promise<unknown>,
) {
  const { laptop, draft } = await laptopWithDraft(bed);
  await schedule(bed, laptop, draft, expiration);
  await bed.otherProgram(async telephone => {
    await telephone.mailboxOpen('Drafts');
    await onTelephone(telephone);
  });
  laptop.send({ type: 'wake-workers' });
  return laptop;
}

it('has the draft leave that a telephone has put in the place of a scheduled one', async () => {
  const { laptop, draft } = await laptopWithDraft(bed);
  await schedule(bed, laptop, draft);
  await saveOnTelephone(bed, () => lunch('telephone@example.org', 'At one?'));
  laptop.send({ type: 'wake-workers' });
  await expect.poll(drafts, SOON).toEqual([['telephone@example.org', LATER]]);

  // Once the telephone has left it alone, other devices hear of it.
  await laptop.kill('SIGKILL');
  const clock = await SettableClock.make();
  await clock.putForward(6 * 60_000);
  await bed.start(undefined, 'sync', clock.env);
  const isSaid = [expect.stringMatching(`^${LATER} 1 `)];
  await expect.poll(() => toldMoments(bed), SOON).toEqual(isSaid);
  await clock.remove();
}, 120_000);

it.each([
  ['gone', undefined],
  ['deleted and taken back on another device, where it is to stay', 'restored@example.org'],
])(
  'tells of a scheduled draft that is %s',
  async (_, restored) => {
    const laptop = await scheduled(LATER, async telephone => {
      if (restored) {
        const decision = `X-Quenby-Send-Later: none 1 0123abcd <${restored}>\r\n`;
        await telephone.append('Drafts', decision + lunch(restored), ['\\Draft']);
      }
      await telephone.messageDelete('2', { uid: true });
    });
    const { modelJSONs } = await laptop.waitFor(
      ({ type }) => type === 'metadata-expiration',
      60_000,
    );
    const value = { expiration: null, sendFailed: true, error: 'ErrorDraftGone' };
    expect(modelJSONs).toMatchObject([{ subject: 'Lunch', metadata: [{ value }] }]);
    expect([drafts(), bed.server.received]).toEqual([restored ? [[restored, null]] : [], []]);
  },
  90_000,
);

it('does not send a scheduled draft that lies in the trash when its time comes', async () => {
  const now = Math.floor(Date.now() / 1000);
  const laptop = await scheduled(now, telephone => telephone.messageMove('1:*', 'Trash'));
  const isThere = ({ folder }: MessageJSON) => folder.role === 'trash';
  const row = await laptop.waitForObject<MessageJSON>('Message', isThere);
  const draft = { ...row, body: 'At noon?' };
  expect((await laptop.perform('SendDraftTask', { draft })).error).toBeUndefined();
  expect(bed.server.received).toEqual([]);
  expect(await bed.onServer('Trash')).toHaveLength(1);
}, 90_000);

it('says nothing of a scheduled draft when the trash is emptied', async () => {
  const laptop = await scheduled(LATER, telephone => telephone.messageMove('1:*', 'Trash'));
  const { id } = await laptop.waitForObject<MessageJSON>(
    'Message',
    ({ folder }) => folder.role === 'trash',
  );
  await bed.otherProgram(async telephone => {
    await telephone.mailboxOpen('Trash');
    await telephone.messageDelete('1:*');
  });
  laptop.send({ type: 'wake-workers' });
  await expect.poll(() => bed.stored('Message'), SOON).toEqual([]);
  // The same draft, put back from a copy, is one like any other.
  bed.server.deliver('ann@example.org', lunch('draft@example.org'), 'Drafts');
  laptop.send({ type: 'wake-workers' });
  await expect.poll(drafts, SOON).toEqual([['draft@example.org', undefined]]);
  expect(bed.stored<MessageJSON>('Message')).toMatchObject([{ id, metadata: [] }]);
}, 120_000);
