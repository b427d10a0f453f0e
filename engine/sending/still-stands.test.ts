import type { ImapFlow } from 'imapflow';
import { expect, it } from 'vitest';
import { EngineBed } from '../../testing/engine-bed';
import { laptopWithDraft, lunch } from '../../testing/telephone';
import type { MessageJSON } from '../model-json';

const bed = new EngineBed();
const WITHIN_UPLOAD = { timeout: 20_000, interval: 300 };

const drafts = () => bed.stored<MessageJSON>('Message').filter(({ draft }) => draft);

async function throwAway(telephone: ImapFlow): Promise<void> {
  await telephone.mailboxOpen('Drafts');
  await telephone.messageDelete('1:*');
}

const putInto = (folder: string, message: string) => async (telephone: ImapFlow) => {
  await throwAway(telephone);
  await telephone.append(folder, message, folder === 'Drafts' ? ['\\Draft'] : ['\\Seen']);
};

async function moveToTrash(telephone: ImapFlow): Promise<void> {
  await telephone.mailboxOpen('Drafts');
  await telephone.messageMove('1:*', 'Trash');
}

/** Sends a draft without a connection. Until the engine has one, the telephone is at it. */
async function sendOffline(onTelephone: (telephone: ImapFlow) => Promise<unknown>, more = '') {
  const { laptop, draft: known } = await laptopWithDraft(bed);
  const { imap, smtp } = bed.server;
  imap.network.offline = smtp.network.offline = true;
  imap.network.cut();
  const draft = { ...known, body: `${known.body}${more}` };
  await laptop.perform('SyncbackDraftTask', { draft });
  const sending = laptop.queue('SendDraftTask', { draft });
  await laptop.waitForObject('Task', ({ id }) => id === sending);
  await laptop.kill('SIGKILL');
  imap.network.offline = smtp.network.offline = false;

  await bed.otherProgram(onTelephone);
  const back = await bed.start();
  return { back, end: await back.endOf(sending, 50_000) };
}

it.each([
  ['sent', putInto('Sent', lunch('draft@example.org'))],
  ['sent under a new Message-ID', putInto('Sent', lunch('telephone@example.org'))],
  ['thrown away', moveToTrash],
])(
  'does not send what was %s on the telephone meanwhile',
  async (_, onTelephone) => {
    const { end } = await sendOffline(onTelephone);
    expect(end.error).toBeUndefined();
    expect(bed.server.received).toEqual([]);
    await expect.poll(() => drafts().filter(({ folder }) => folder.role === 'drafts')).toEqual([]);
    const lying = [...(await bed.onServer('Sent')), ...(await bed.onServer('Trash'))];
    expect(lying.map(({ subject }) => subject)).toEqual(['Lunch']);
  },
  80_000,
);

it.each([
  ['deleted', throwAway, 1],
  ['corrected', putInto('Drafts', lunch('telephone@example.org', 'At one?')), 2],
])(
  'keeps what was %s on the telephone, and tells why',
  async (_, onTelephone, count) => {
    const { back, end } = await sendOffline(onTelephone);
    expect(end.error).toEqual({ key: 'send-failed', debuginfo: 'ErrorDraftGone' });
    expect(bed.server.received).toEqual([]);
    await expect.poll(() => bed.onServer('Drafts'), WITHIN_UPLOAD).toHaveLength(count);
    expect(drafts()).toHaveLength(count);
    // Whoever wants it to leave all the same sends it once more.
    const draft = drafts().find(({ hMsgId }) => hMsgId === 'draft@example.org');
    const { error } = await back.perform('SendDraftTask', {
      draft: { ...draft, body: 'At noon?' },
    });
    expect([error, bed.server.received.length]).toEqual([undefined, 1]);
  },
  100_000,
);

it('makes a draft of its own of what was sent on the telephone with less in it', async () => {
  const sent = putInto('Sent', lunch('draft@example.org'));
  const { back, end } = await sendOffline(sent, ' Bring the plans.');
  expect(end.error).toEqual({ key: 'send-failed', debuginfo: 'ErrorSentElsewhere' });
  expect(bed.server.received).toEqual([]);
  const [kept, ...others] = drafts();
  expect([kept.hMsgId, others]).toEqual([(end['draft'] as MessageJSON).hMsgId, []]);
  expect(kept.snippet).toContain('Bring the plans.');
  await back.perform('SendDraftTask', { draft: { ...kept, body: 'Bring the plans.' } });
  expect(bed.server.received).toHaveLength(1);
}, 80_000);

it('sends what nobody has touched', async () => {
  const { end } = await sendOffline(async () => undefined);
  expect([end.error, bed.server.received.length]).toEqual([undefined, 1]);
}, 80_000);

it('sends a draft although another was sent whose Message-ID contains that of the draft', async () => {
  bed.server.deliver('ann@example.org', lunch('0123abcd.draft@example.org'), 'Sent');
  const { laptop, draft } = await laptopWithDraft(bed);
  expect((await laptop.perform('SendDraftTask', { draft })).error).toBeUndefined();
  expect(bed.server.received).toHaveLength(1);
}, 60_000);
