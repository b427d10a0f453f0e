/*
 * Withdraws every right to the drafts folder except the one to see it listed, and expects a draft
 * that was read in full before to leave exactly once.
 */
import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { MessageJSON } from '../model-json';

const bed = new EngineBed({ imap: { hasFolderRights: true } });

it('sends a draft also when the server does not let anybody look for it', async () => {
  const headers = ['From: ann@example.org', 'To: ben@example.org'];
  bed.server.deliver('ann@example.org', letter('Lunch', { headers }), 'Drafts');
  const engine = await bed.start();
  const { id } = await engine.waitForObject<MessageJSON>('Message');
  engine.send({ type: 'need-bodies', ids: [id] });
  // The text has to be here before the rights go, since the folder cannot be read afterwards.
  const draft = await engine.waitForObject('Message', message => !!message['body']);
  await bed.giveRights('Drafts', 'l');
  const sending = engine.queue('SendDraftTask', { draft });
  // An open connection keeps the former rights for a while.
  bed.server.imap.network.cut();
  expect((await engine.endOf(sending, 50_000)).error).toBeUndefined();
  expect(bed.server.received).toHaveLength(1);
}, 80_000);
