import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, it } from 'vitest';
import { engineAccount } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { FolderJSON, MessageJSON } from '../model-json';

const ann = 'ann@example.org';
const SOON = { timeout: 15_000 };
const bed = new EngineBed();

it.each([
  ['after a long wait', { waited: 3_600_000 }],
  ['for a mail rule', { waited: 0, source: 'Mail Rules' }],
])('moves nothing %s that somebody has filed elsewhere meanwhile', async (_case, options) => {
  const { waited, source } = options as { waited: number; source?: string };
  const subjects = ['Left alone', 'Filed', 'Taken for spam'];
  for (const subject of subjects) bed.server.deliver(ann, letter(subject));
  const stored = () => bed.stored<MessageJSON>('Message');
  const first = await bed.start();
  await expect.poll(() => stored().length, SOON).toBe(3);

  const { network } = bed.server.imap;
  network.offline = true;
  network.cut();
  const messageIds = stored().map(({ id }) => id);
  const folder = (name: string) =>
    bed.stored<FolderJSON>('Folder').find(({ role }) => role === name);
  const tasks = [
    first.queue('ChangeFolderTask', { messageIds, folder: folder('archive'), source }),
    // What it has to find in the archive by then is no decision of somebody else.
    first.queue('ChangeFolderTask', { messageIds, folder: folder('trash'), source }),
    first.queue('ChangeStarredTask', { messageIds, starred: true }),
  ];
  await expect.poll(() => bed.stored('Task').length, SOON).toBe(3);
  await first.kill();
  const state = new Sqlite(join(bed.configDir, `drovan-${engineAccount(bed.server).id}.state`));
  const decidedAt = Date.now() - waited;
  for (const index of messageIds.keys()) {
    state
      .prepare(`UPDATE StoredTask SET notes = json_set(notes, '$[${index}].time', ?)`)
      .run(decidedAt);
  }
  state.close();
  network.offline = false;
  await bed.otherProgram(async program => {
    await program.mailboxCreate('Projects');
    await program.mailboxOpen('INBOX');
    await program.messageMove({ subject: 'Filed' }, 'Projects');
    await program.messageMove({ subject: 'Taken' }, 'Junk');
  });

  const second = await bed.start();
  for (const id of tasks) expect((await second.endOf(id)).error).toBeUndefined();
  const starred = (subject: string) => ({ subject, flags: ['\\Flagged'] });
  expect(await bed.onServer('Projects')).toEqual([starred('Filed')]);
  const inTrash = await bed.onServer('Trash');
  expect(inTrash).toHaveLength(2);
  expect(inTrash).toEqual(
    expect.arrayContaining([starred('Left alone'), starred('Taken for spam')]),
  );
  const whereFiled = () => stored().find(({ subject }) => subject === 'Filed')?.folder.path;
  await expect.poll(whereFiled, SOON).toBe('Projects');
});
