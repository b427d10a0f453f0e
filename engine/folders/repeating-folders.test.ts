import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { describe, expect, it } from 'vitest';
import { engineAccount } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { FolderJSON, MessageJSON, ThreadJSON } from '../model-json';
import { pathOfNewFolder } from './folder-path';
import { namespaceOfNewFolders, withoutRepeating } from './repeating-folders';

const SOON = { timeout: 30_000 };

const listed = (path: string, ...flags: string[]) => ({
  ...{ path, delimiter: '/', flags: new Set(flags) },
});

it.each([
  [
    'labels beside a folder of all mail',
    [
      listed('All Mail', '\\All'),
      listed('Starred', '\\Flagged'),
      listed('Folders', '\\Noselect'),
      listed('Folders/Trips'),
      listed('Labels', '\\Noselect'),
      listed('Labels/Work'),
    ],
    ['Folders', 'Folders/Trips', 'Labels'],
  ],
  [
    "people's own folders with such names",
    [listed('All Mail'), listed('Labels', '\\Noselect'), listed('Labels/Work')],
    ['All Mail', 'Labels', 'Labels/Work'],
  ],
  ['an archive that is marked as both', [listed('Old', '\\Archive', '\\All')], ['Old']],
])('tells %s', (_, folders, left) => {
  expect(withoutRepeating(folders).map(({ path }) => path)).toEqual(left);
});

it.each([
  [['\\Noselect'], 'Work', 'Folders/Work'],
  [['\\Noselect'], 'Folders/Work', 'Folders/Work'],
  [['\\Noselect'], 'Trips/Rome', 'Folders/Trips/Rome'],
  [[], 'Work', 'Work'], // somebody's own folder of that name
])('makes folders beside labels where the server takes them (%j, %s)', (flags, wanted, path) => {
  const folders = [
    listed('All Mail', '\\All'),
    listed('Folders', ...flags),
    listed('Folders/Trips'),
    listed('Labels', '\\Noselect'),
  ];
  const session = { namespace: { prefix: '', delimiter: '/' }, offers: () => false };
  const isThere = (one: string) => folders.some(folder => folder.path === one);
  const namespace = namespaceOfNewFolders(session, folders);
  expect(pathOfNewFolder(wanted, { namespace, isThere })).toBe(path);
});

describe('on a server', () => {
  const bed = new EngineBed();
  const folderOf = ({ folder }: MessageJSON) => folder.path;

  it.each(['announced', 'marked'] as const)(
    'has mail once that a folder of all mail repeats, which is %s',
    async allMail => {
      // While it is taken for one with labels, everything is read from there, too.
      await bed.server.restart({ allMail, hasLabels: true });
      bed.server.deliver('ann@example.org', letter('Lunch'));
      const former = await bed.start();
      const messages = () => bed.stored<MessageJSON>('Message').map(folderOf).sort();
      await expect.poll(messages, SOON).toEqual(['INBOX', 'Repeated/All']);
      await former.kill('SIGKILL');
      await bed.server.restart({ hasLabels: false });

      const engine = await bed.start();
      await expect.poll(messages, SOON).toEqual(['INBOX']);
      const [{ id }] = bed.stored<ThreadJSON>('Thread');
      const folder = bed.stored<FolderJSON>('Folder').find(({ role }) => role === 'archive');
      const { error } = await engine.perform('ChangeFolderTask', { threadIds: [id], folder });
      expect(error).toBeUndefined();
      expect(await bed.onServer('Archive')).toHaveLength(1);
      expect(messages()).toEqual(['Archive']);
    },
    100_000,
  );

  it('does what was asked of the second row of a message before the program was updated', async () => {
    await bed.server.restart({ allMail: 'announced', hasLabels: true });
    for (const subject of ['Star', 'Read', 'Bin']) {
      bed.server.deliver('ann@example.org', letter(subject));
    }
    const draft = letter('Draft', { headers: ['From: Ann <ann@example.org>'] });
    await bed.otherProgram(program => program.append('Drafts', draft, ['\\Draft', '\\Seen']));
    const former = await bed.start();
    const messages = () => bed.stored<MessageJSON>('Message');
    await expect.poll(() => messages().length, SOON).toBe(8);
    const { network } = bed.server.imap;
    network.offline = true;
    network.cut();
    const second = (subject: string) =>
      messages().find(message => message.subject === subject && message.folder.role === 'all')!;
    const ask = (className: string, subject: string, change: object) =>
      former.queue(className, { messageIds: [second(subject).id], ...change });
    const tasks = [
      ask('ChangeStarredTask', 'Star', { starred: true }),
      ask('ChangeUnreadTask', 'Read', { unread: false }),
      ask('ChangeFolderTask', 'Bin', {
        folder: bed.stored<FolderJSON>('Folder').find(({ role }) => role === 'trash'),
      }),
    ];
    const { id: modelId } = second('Draft');
    await former.perform('SyncbackMetadataTask', {
      ...{ modelId, modelClassName: 'message', pluginId: 'send-later' },
      value: { expiration: 4_000_000_000 },
    });
    await former.kill('SIGKILL');
    const inState = (statement: string) => {
      const path = join(bed.configDir, `drovan-${engineAccount(bed.server).id}.state`);
      const state = new Sqlite(path);
      state.exec(statement);
      state.close();
    };
    // By now somebody else could have moved it. Former notes do not say where it lay besides.
    inState(`UPDATE StoredTask SET notes = json_set(notes, '$[0].time', 0,
      '$[0].expectedIn', json_array(notes ->> '$[0].folderId')) WHERE task LIKE '%ChangeFolderTask%'`);
    network.offline = false;
    await bed.server.restart({ hasLabels: false });

    // The first start ends before it comes to the tasks.
    inState('UPDATE StoredTask SET finishedAt = unixepoch() WHERE finishedAt IS NULL');
    const cutOff = await bed.start();
    const folders = () => bed.stored<FolderJSON>('Folder').map(({ path }) => path);
    await expect.poll(folders, { ...SOON, interval: 1 }).not.toContain('Repeated/All');
    await cutOff.kill('SIGKILL');
    inState('UPDATE StoredTask SET finishedAt = NULL');
    const updated = await bed.start();
    for (const id of tasks) expect((await updated.endOf(id)).error).toBeUndefined();
    expect(await bed.onServer('INBOX')).toEqual([
      { subject: 'Star', flags: ['\\Flagged'] },
      { subject: 'Read', flags: ['\\Seen'] },
    ]);
    expect(await bed.onServer('Trash')).toHaveLength(1);
    await expect.poll(() => messages().length, SOON).toBe(4);
    const shown = messages().map(message => [
      ...[message.subject, message.folder.path, message.starred, message.unread],
      message.metadata.length,
    ]);
    expect(shown.sort()).toEqual([
      ['Bin', 'Trash', false, true, 0],
      ['Draft', 'Drafts', false, false, 1],
      ['Read', 'INBOX', false, false, 0],
      ['Star', 'INBOX', true, true, 0],
    ]);
  }, 100_000);
});
