import { expect, it } from 'vitest';
import { clientDraft, person } from '../testing/client-draft';
import { EngineBed, letter } from '../testing/engine-bed';
import type { FolderJSON, FolderRole, MessageJSON, ThreadJSON } from './model-json';

const ann = 'ann@example.org';
const SOON = { timeout: 20_000 };
const bed = new EngineBed({ imap: { isPoor: true, findsMessageIds: 'never' } });

const stored = () => bed.stored<MessageJSON>('Message');
const shown = () =>
  Object.fromEntries(
    stored().map(({ subject, folder, unread, starred }) => [
      subject,
      [folder.path, ...(unread ? ['unread'] : []), ...(starred ? ['starred'] : [])].join(' '),
    ]),
  );
const folder = (name: FolderRole) =>
  bed.stored<FolderJSON>('Folder').find(({ role }) => role === name);

it('reads, changes and sends mail on the poorest server that there may be', async () => {
  bed.server.deliver(ann, letter('Lunch'), 'INBOX', { flags: ['\\Seen', '\\Flagged'] });
  bed.server.deliver(ann, letter('Minutes'));
  bed.server.deliver(ann, letter('Recipe'), 'Süd & Nord');
  const engine = await bed.start();
  const first = {
    Lunch: 'INBOX starred',
    Minutes: 'INBOX unread',
    Recipe: 'S&APw-d &- Nord unread',
  };
  await expect.poll(shown, SOON).toEqual(first);

  // What other programs do.
  bed.server.deliver(ann, letter('News'));
  await bed.otherProgram(async program => {
    await program.mailboxOpen('INBOX');
    await program.messageFlagsAdd({ subject: 'Minutes' }, ['\\Seen']);
    await program.messageDelete({ subject: 'Lunch' });
  });
  engine.send({ type: 'wake-workers' });
  const { Recipe } = first;
  await expect.poll(shown, SOON).toEqual({ Minutes: 'INBOX', News: 'INBOX unread', Recipe });

  // What the person does.
  const threadIds = bed
    .stored<ThreadJSON>('Thread')
    .filter(({ subject }) => subject === 'News')
    .map(({ id }) => id);
  await engine.perform('ChangeStarredTask', { threadIds, starred: true });
  await engine.perform('ChangeUnreadTask', { threadIds, unread: false });
  const moved = await engine.perform('ChangeFolderTask', { threadIds, folder: folder('trash') });
  expect(moved.error).toBeUndefined();
  expect(await bed.onServer('Trash')).toEqual([
    { subject: 'News', flags: ['\\Flagged', '\\Seen'] },
  ]);
  expect(await bed.onServer('INBOX')).toMatchObject([{ subject: 'Minutes' }]);
  for (const path of ['Trip', 'Trips']) {
    const made = await engine.perform('SyncbackCategoryTask', { path });
    expect(made).toMatchObject({ created: { path } });
  }
  bed.server.deliver(ann, letter('Ticket'), 'Trip');
  expect((await engine.perform('DestroyCategoryTask', { path: 'Trip' })).error).toBeUndefined();
  const left = bed.stored<FolderJSON>('Folder').map(({ path }) => path);
  expect(left.filter(path => path.startsWith('Trip'))).toEqual(['Trips']);

  // Where nothing lies yet, nobody has to look for anything.
  const isRead = { flags: ['\\Seen'] } as const;
  bed.server.deliver(ann, letter('Plan'), 'Drafts', isRead);
  bed.server.deliver(ann, letter('Thanks'), 'Sent', isRead);
  const draft = clientDraft('annexampleorg', { subject: 'Answer', to: [person('Ben')] });
  await engine.perform('SyncbackDraftTask', { draft });
  await expect
    .poll(() => bed.onServer('Drafts'), SOON)
    .toMatchObject([{ subject: 'Plan' }, { subject: 'Answer' }]);
  expect((await engine.perform('SendDraftTask', { draft })).error).toBeUndefined();
  expect(bed.server.received).toHaveLength(1);
  await expect
    .poll(() => bed.onServer('Sent'), SOON)
    .toMatchObject([{ subject: 'Thanks' }, { subject: 'Answer' }]);
  await expect.poll(() => bed.onServer('Drafts'), SOON).toHaveLength(1);
  await expect.poll(shown, SOON).toEqual({
    ...{ Minutes: 'INBOX', News: 'Trash starred', Recipe, Answer: 'Sent' },
    ...{ Ticket: 'Trash unread', Plan: 'Drafts', Thanks: 'Sent' },
  });
}, 120_000);
