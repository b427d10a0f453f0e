import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { MessageJSON } from '../model-json';

const ann = 'ann@example.org';
const SOON = { timeout: 20_000, interval: 200 };
const bed = new EngineBed({ gmail: {} });

it('announces new mail as mail of the inbox, whichever of its labels is looked at next', async () => {
  const mailbox = bed.server.gmail!.mailbox(ann);
  mailbox.create('Work');
  mailbox.add(Buffer.from(letter('Old')), ['Work', 'INBOX']);
  const engine = await bed.start();
  const isRead = () => bed.stored<MessageJSON>('Message')[0]?.otherFolders?.length;
  await expect.poll(isRead, SOON).toBe(1);
  await new Promise(resolve => setTimeout(resolve, 3000));

  // It comes when the engine has left the inbox for another folder.
  let hasCome = false;
  bed.server.imap.network.beforeCommand = text => {
    if (hasCome || !/ SELECT .*All Mail/.test(text)) return;
    hasCome = true;
    mailbox.add(Buffer.from(letter('New')), ['INBOX', '[Gmail]/Important']);
  };
  mailbox.add(Buffer.from(letter('Filed')), ['Work']);
  engine.send({ type: 'wake-workers' });
  const isNew = (message: MessageJSON & { headersSyncComplete?: true }) =>
    message.subject === 'New' && message.headersSyncComplete === true;
  const announced = await engine.waitForObject<MessageJSON>('Message', isNew, 20_000);
  expect(announced.folder.role).toBe('inbox');
});
