/** A laptop with a draft, and a telephone with the same mailbox that does something with it. */
import { expect } from 'vitest';
import type { MessageJSON } from '../engine/model-json';
import type { TestEngine } from './engine';
import { letter, type EngineBed } from './engine-bed';

const ON_BUSY_COMPUTER = 30_000;
/** In seconds, beyond all tests. */
export const LATER = 4e9;

/** A letter from Ann to Ben. */
export const lunch = (messageId: string, text = 'At noon, at the usual place?') =>
  letter('Lunch', {
    headers: [`Message-ID: <${messageId}>`, 'From: ann@example.org', 'To: ben@example.org'],
    text,
  });

/** The draft lies on the server, and is open on the laptop. */
export async function laptopWithDraft(bed: EngineBed, folder = 'Drafts') {
  bed.server.deliver('ann@example.org', lunch('draft@example.org'), folder);
  const laptop = await bed.start();
  const isDraft = ({ draft }: MessageJSON) => draft;
  const row = await laptop.waitForObject<MessageJSON>('Message', isDraft, ON_BUSY_COMPUTER);
  laptop.send({ type: 'need-bodies', ids: [row.id] });
  const hasText = (message: { readonly body?: string }) => !!message.body;
  const { body } = await laptop.waitForObject('Message', hasText, ON_BUSY_COMPUTER);
  return { laptop, draft: { ...row, body } };
}

/** Has the laptop's draft leave at that time, in seconds. */
export async function schedule(
  bed: EngineBed,
  laptop: TestEngine,
  draft: MessageJSON,
  expiration = LATER,
  folder = 'Drafts',
): Promise<void> {
  const owner = { modelId: draft.id, modelClassName: 'message', pluginId: 'send-later' };
  await laptop.perform('SyncbackMetadataTask', { ...owner, value: { expiration } });
  // The server hears of it at once.
  await expect
    .poll(() => toldMoments(bed, folder), { timeout: ON_BUSY_COMPUTER, interval: 300 })
    .toEqual([expect.stringMatching(`^${expiration} `)]);
}

/** What each draft on the server tells other devices of its sending. */
export const toldMoments = (bed: EngineBed, folder = 'Drafts') =>
  bed.otherProgram(async program => {
    await program.mailboxOpen(folder);
    const drafts = await program.fetchAll('1:*', { headers: ['X-Quenby-Send-Later'] });
    return drafts.map(({ headers }) => /: (.+)/.exec(`${headers}`)?.[1]);
  });

/** As telephones save a draft: a new one, and then the former one is deleted. */
export const saveOnTelephone = (
  bed: EngineBed,
  textOf: (former: string) => string,
  folder = 'Drafts',
) =>
  bed.otherProgram(async telephone => {
    await telephone.mailboxOpen(folder);
    const former = (await telephone.search({ all: true }, { uid: true })) || [];
    const [{ source }] = await telephone.fetchAll('*', { source: true });
    await telephone.append(folder, textOf(`${source}`), ['\\Draft']);
    await telephone.messageDelete(former, { uid: true });
  });
