/*
 * Runs the engine against a server with Gmail labels, where one message lies in several folders at
 * once. The first test lets mail arrive while the engine turns to All Mail and expects it to be
 * announced under the inbox; the second archives mail that was read elsewhere and expects it to
 * stay read.
 */
import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { FolderJSON, MessageJSON } from '../model-json';

const ann = 'ann@example.org';
const SOON = { timeout: 20_000, interval: 200 };
const bed = new EngineBed({ gmail: {} });

it('announces new mail as mail of the inbox, whichever of its labels is looked at next', async () => {
  const mailbox = bed.server.gmail!.mailbox(ann);
  mailbox.create('Work');
  mailbox.add(Buffer.from(letter('Old')), ['Work', 'INBOX']);
  const engine = await bed.start();
  const isRead = () => bed.stored<MessageJSON>('Message')[0]?.otherFolders?.length;
  // One folder is the main one and two are others: inbox, "Work" and All Mail.
  await expect.poll(isRead, SOON).toBe(2);
  await new Promise(resolve => setTimeout(resolve, 3000));

  // It comes when the engine has left the inbox for another folder.
  let hasCome = false;
  bed.server.imap.network.beforeCommand = text => {
    // The new mail is added once, at the first selection of All Mail, so the engine meets it there
    // before returning to the inbox.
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

it('keeps mail read that was read on the telephone and is archived here', async () => {
  const mailbox = bed.server.gmail!.mailbox(ann);
  const mail = mailbox.add(Buffer.from(letter('Old')), ['INBOX', '[Gmail]/Important']);
  const engine = await bed.start();
  const shown = () => bed.stored<MessageJSON>('Message')[0];
  await expect.poll(() => shown()?.otherFolders?.length, SOON).toBe(2);
  await new Promise(resolve => setTimeout(resolve, 3000));
  mailbox.mark(mail, flags => flags.add('\\Seen'));
  // The read mark must be stored before the task runs, or the archiving would start from unread
  // mail.
  await expect.poll(() => shown()?.unread, SOON).toBe(false);
  const [inbox, all] = ['inbox', 'all'].map(role =>
    bed.stored<FolderJSON>('Folder').find(folder => folder.role === role),
  );
  const messageIds = [shown()!.id];
  await engine.perform('ChangeFolderTask', { messageIds, folder: all, previousFolder: inbox });
  // Without the inbox, "important" becomes the main folder.
  expect(shown()).toMatchObject({ folder: { role: 'important' }, unread: false });
});
