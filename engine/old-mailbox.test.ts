import { expect, it } from 'vitest';
import { EngineBed, letter } from '../testing/engine-bed';
import type { MessageFlag } from '../testing/mail-server/maildir';
import type { FolderJSON, MessageJSON } from './model-json';

/** What fifteen years and several mail programs leave behind, on a server that marks no folders. */
const bed = new EngineBed({ imap: { folders: {}, specialUse: false } });
const SOON = { timeout: 30_000 };

/** Folders in use, and until which year. */
const IN_USE = [
  ['Deleted Items', 2017],
  ['Trash', 2026],
  ['Gesendete Elemente', 2019],
  ['Sent', 2026],
  ['Bulk Mail', 2011],
  ['Spam', 2026],
  ['Drafts', 2026],
] as const;

function deliver(
  folder: string,
  subject: string,
  flags: readonly MessageFlag[],
  year = 2026,
): void {
  const date = new Date(Date.UTC(year, 5));
  bed.server.deliver('ann@example.org', letter(subject), folder, { flags, date });
}

function fill(): void {
  for (const [folder, year] of IN_USE) deliver(folder, `${folder} in ${year}`, ['\\Seen'], year);
}

const subjects = (isWanted: (message: MessageJSON) => boolean = () => true) =>
  bed
    .stored<MessageJSON>('Message')
    .filter(isWanted)
    .map(({ subject }) => subject)
    .sort();

it('gives each role to the folder that is in use, and not to the first of the alphabet', async () => {
  fill();
  await bed.start();
  const roles = () =>
    Object.fromEntries(bed.stored<FolderJSON>('Folder').map(({ role, path }) => [role, path]));
  await expect.poll(() => roles().inbox, SOON).toBe('INBOX');
  expect(roles()).toMatchObject({ sent: 'Sent', trash: 'Trash', spam: 'Spam' });
});

it('takes nothing for a draft that another program has thrown away or filed', async () => {
  fill();
  for (const folder of ['Deleted Messages', 'Papierkorb', 'Vorlagen', 'Entwürfe']) {
    deliver(folder, folder, ['\\Seen', '\\Draft'], 2015);
  }
  deliver('Trash', 'Thrown away here', ['\\Seen', '\\Draft']);
  const engine = await bed.start();
  const drafts = () => subjects(({ draft, folder }) => draft && folder.role !== 'trash');
  await expect.poll(() => subjects().length, SOON).toBe(IN_USE.length + 3);
  expect(drafts()).toEqual(['Drafts in 2026', 'Entwürfe']);

  // Another folder is the trash from now on.
  await engine.perform('ChangeRoleMappingTask', { path: 'Deleted Items', role: 'trash' });
  await expect.poll(subjects, SOON).not.toContain('Thrown away here');

  const move = async (from: string, to: string) => {
    await bed.otherProgram(async program => {
      await program.mailboxOpen(from);
      await program.messageMove('1:*', to);
    });
    engine.send({ type: 'wake-workers' });
  };
  await move('Entwürfe', 'Vorlagen');
  await expect.poll(drafts, SOON).toEqual(['Drafts in 2026']);
  expect(subjects()).toContain('Entwürfe');
  await move('Vorlagen', 'Drafts');
  await expect.poll(drafts, SOON).toEqual(['Drafts in 2026', 'Entwürfe', 'Vorlagen']);
  await move('Drafts', 'Papierkorb');
  await expect.poll(subjects, SOON).toHaveLength(IN_USE.length - 1);
  await move('Papierkorb', 'Drafts');
  await expect.poll(drafts, SOON).toHaveLength(4);
});

it('changes nothing on the server by reading', async () => {
  fill();
  const seen = () =>
    bed.otherProgram(async program => {
      const folders = await program.list();
      const mail = [];
      for (const { path, subscribed } of folders) {
        await program.mailboxOpen(path, { readOnly: true });
        const messages = await program.fetchAll('1:*', { flags: true, internalDate: true });
        const marks = messages.map(({ uid, flags, internalDate }) => [
          uid,
          [...flags!].filter(flag => flag !== '\\Recent').sort(),
          internalDate,
        ]);
        mail.push([path, subscribed, marks]);
      }
      return mail;
    });
  const before = await seen();
  await bed.start();
  await expect.poll(() => subjects().length, SOON).toBe(IN_USE.length);
  expect(await seen()).toEqual(before);
});
