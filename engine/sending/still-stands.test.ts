import type { ImapFlow } from 'imapflow';
import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { MessageJSON } from '../model-json';

const bed = new EngineBed();
const ON_BUSY_COMPUTER = 30_000;
const WITHIN_UPLOAD = { timeout: 20_000, interval: 300 };

const drafts = () => bed.stored<MessageJSON>('Message').filter(({ draft }) => draft);
const toBen = (messageId: string, text = 'At noon, at the usual place?') =>
  letter('Lunch', {
    headers: [`Message-ID: <${messageId}>`, 'From: ann@example.org', 'To: ben@example.org'],
    text,
  });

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
  bed.server.deliver('ann@example.org', toBen('draft@example.org'), 'Drafts');
  const laptop = await bed.start();
  const row = await laptop.waitForObject<MessageJSON>('Message', undefined, ON_BUSY_COMPUTER);
  laptop.send({ type: 'need-bodies', ids: [row.id] });
  const { body } = await laptop.waitForObject(
    'Message',
    message => !!message['body'],
    ON_BUSY_COMPUTER,
  );
  const { imap, smtp } = bed.server;
  imap.network.offline = smtp.network.offline = true;
  imap.network.cut();
  const draft = { ...row, body: `${body}${more}` };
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
  ['sent', putInto('Sent', toBen('draft@example.org'))],
  ['sent under a new Message-ID', putInto('Sent', toBen('telephone@example.org'))],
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
  ['corrected', putInto('Drafts', toBen('telephone@example.org', 'At one?')), 2],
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
  const sent = putInto('Sent', toBen('draft@example.org'));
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
  bed.server.deliver('ann@example.org', toBen('draft@example.org'), 'Drafts');
  bed.server.deliver('ann@example.org', toBen('0123abcd.draft@example.org'), 'Sent');
  const laptop = await bed.start();
  const isDraft = ({ folder }: MessageJSON) => folder.role === 'drafts';
  const { id } = await laptop.waitForObject<MessageJSON>('Message', isDraft, ON_BUSY_COMPUTER);
  laptop.send({ type: 'need-bodies', ids: [id] });
  const draft = await laptop.waitForObject('Message', message => !!message['body']);
  expect((await laptop.perform('SendDraftTask', { draft })).error).toBeUndefined();
  expect(bed.server.received).toHaveLength(1);
}, 60_000);
