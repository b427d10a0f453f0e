/*
 * Checks what sending answers when a draft has vanished from the server while a window still holds
 * its own object of it. A helper saves the draft, lets a second IMAP client remove it and leave
 * something else behind, and waits until the engine has dropped its row. The tests then save and
 * send the stale object again. What the other client left decides the outcome: a sent copy, a
 * rewritten draft or nothing.
 */
import type { ImapFlow } from 'imapflow';
import { expect, it } from 'vitest';
import { clientDraft } from '../../testing/client-draft';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { MessageJSON } from '../model-json';

const bed = new EngineBed();
const SOON = { timeout: 40_000, interval: 500 };
const GONE = { key: 'send-failed', debuginfo: 'ErrorDraftGone' };

type Deal = (device: ImapFlow, messageId: string) => Promise<unknown>;

const toBen = (text: string, messageId = '1@telephone.example') =>
  letter('Lunch', {
    headers: [`Message-ID: <${messageId}>`, 'From: ann@example.org', 'To: ben@example.org'],
    text,
  });

/** A draft that a window still shows after another device has dealt with it. */
async function openWhile(deal: Deal) {
  const engine = await bed.start();
  const draft = clientDraft('annexampleorg');
  await engine.perform('SyncbackDraftTask', { draft });
  // Without this wait the other program could find the folder empty, and the upload would arrive
  // after the deletion.
  await expect.poll(() => bed.onServer('Drafts'), SOON).toHaveLength(1);
  await bed.otherProgram(async device => {
    await device.mailboxOpen('Drafts');
    await device.messageDelete('1:*');
    await deal(device, String(draft['hMsgId']));
  });
  const isThere = () => {
    engine.send({ type: 'wake-workers' });
    const rows = bed.stored<MessageJSON>('Message');
    return rows.some(row => row.draft && row.hMsgId === draft['hMsgId']);
  };
  await expect.poll(isThere, SOON).toBe(false);
  return { engine, draft };
}

/**
 * Leaves out the draft's own Message-ID, so the copy carries the default one and cannot be matched
 * by it.
 */
const sentOnTelephone: Deal = phone => phone.append('Sent', toBen('Shall we meet?'));

it.each<[string, Deal, object | undefined, number]>([
  ['sent on a telephone', sentOnTelephone, undefined, 0],
  [
    'sent on another computer',
    (computer, messageId) => computer.append('Sent', toBen('Shall we meet?', messageId)),
    undefined,
    0,
  ],
  [
    'rewritten on a telephone',
    phone => phone.append('Drafts', toBen('At one?'), ['\\Draft']),
    GONE,
    0,
  ],
  ['deleted', async () => undefined, undefined, 1],
])(
  'knows in a window that has stayed open what was %s',
  async (_, deal, error, received) => {
    const { engine, draft } = await openWhile(deal);
    // A window saves before it sends. To the engine this looks like a new draft, and the loss must
    // be noticed all the same.
    await engine.perform('SyncbackDraftTask', { draft });
    expect((await engine.perform('SendDraftTask', { draft })).error).toEqual(error);
    expect(bed.server.received).toHaveLength(received);
    // Without an error the number received tells the cases apart: 0 when it had already been sent
    // elsewhere, 1 when it was merely deleted.
    if (!error) return;
    // Whoever has read that, and sends it once more, wants it to leave.
    expect((await engine.perform('SendDraftTask', { draft })).error).toBeUndefined();
    expect(bed.server.received).toHaveLength(1);
  },
  100_000,
);

it('tells that it was sent also who has gone on writing until the server had it again', async () => {
  const { engine, draft } = await openWhile(sentOnTelephone);
  const longer = { ...draft, body: '<p>Shall we meet? Bring the plans.</p>' };
  await engine.perform('SyncbackDraftTask', { draft: longer });
  await expect.poll(() => bed.onServer('Drafts'), SOON).toHaveLength(1);
  const { error } = await engine.perform('SendDraftTask', { draft: longer });
  // The longer text has reached nobody, so a plain success would be wrong here.
  expect(error).toEqual({ key: 'send-failed', debuginfo: 'ErrorSentElsewhere' });
  expect(bed.server.received).toEqual([]);
}, 100_000);
