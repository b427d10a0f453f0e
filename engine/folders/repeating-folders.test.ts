import { describe, expect, it } from 'vitest';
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
});
