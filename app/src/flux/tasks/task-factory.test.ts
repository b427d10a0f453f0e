import { afterAll, beforeAll, expect, it } from 'vitest';
import { ModelDatabase } from '../../../../testing/model-database';
import { PageInProcess, eventually, removePagePrograms } from '../../../../testing/page-in-process';
import { Folder } from '../models/folder';
import { Label } from '../models/label';
import { Thread } from '../models/thread';
import type { ChangeFolderTask } from './change-folder-task';

let page: PageInProcess;
let TaskFactory: typeof import('./task-factory');

/** Accounts by the folders and labels that they have, each named as its role. */
const accounts = {
  folders: { Folder: ['inbox', 'archive', 'spam', 'trash'] },
  labels: { Label: ['inbox'], Folder: ['all', 'spam', 'trash'] },
  allMail: { Folder: ['inbox', 'all'] },
  bare: { Folder: ['inbox'] },
  gmail: { Folder: ['inbox', '[Gmail]/all'] },
};

beforeAll(async () => {
  page = await PageInProcess.open({
    settings: {
      accounts: Object.keys(accounts).map(id => ({ id, emailAddress: id, __cls: 'Account' })),
    },
  });
  const database = new ModelDatabase(page.folder);
  for (const [accountId, { Label: labels = [], Folder: folders = [] }] of Object.entries<{
    Label?: string[];
    Folder?: string[];
  }>(accounts)) {
    const fields = (path: string) => {
      const role = path.split('/').at(-1)!;
      return { id: `${accountId}-${role}`, accountId, path, role };
    };
    database.persist(...folders.map(role => new Folder(fields(role))));
    if (labels.length > 0) database.persist(...labels.map(role => new Label(fields(role))));
  }
  database.close();
  TaskFactory = await import('./task-factory');
  const { CategoryStore } = await import('../stores/category-store');
  await eventually(() => expect(CategoryStore.categories()).toHaveLength(13));
});
afterAll(async () => {
  await page.close();
  await removePagePrograms();
});

let count = 0;
const thread = (accountId: string, more = {}) => {
  const folders = [new Folder({ id: `${accountId}-old`, path: 'old' })];
  return new Thread({
    id: `${++count}`,
    accountId,
    folders,
    unread: false,
    starred: false,
    ...more,
  });
};

it.each([
  [
    'tasksForArchiving',
    [
      ['labels', 'without inbox'],
      ['folders', 'to archive'],
      ['allMail', 'to all'],
    ],
  ],
  [
    'tasksForMovingToTrash',
    [
      ['labels', 'to trash'],
      ['folders', 'to trash'],
    ],
  ],
  [
    'tasksForMarkingAsSpam',
    [
      ['labels', 'to spam'],
      ['folders', 'to spam'],
    ],
  ],
  [
    'tasksForMarkingNotSpam',
    [
      ['labels', 'to all'],
      ['folders', 'to inbox'],
      ['allMail', 'to inbox'],
      ['bare', 'to inbox'],
    ],
  ],
] as const)('%s does what each account allows', (name, expected) => {
  const threads = ['labels', 'folders', 'allMail', 'bare', 'labels'].map(id => thread(id));
  const tasks = TaskFactory[name]({ threads, source: 'Test' });
  const whatTheyDo = tasks.map(task => {
    const { accountId, folder, labelsToRemove } = task as ChangeFolderTask & {
      labelsToRemove?: Label[];
    };
    return [accountId, folder ? `to ${folder.role}` : `without ${labelsToRemove![0]!.role}`];
  });
  expect(whatTheyDo).toEqual(expected);
  expect(tasks[0]).toMatchObject({
    ...{ source: 'Test', canBeUndone: true, threadIds: [threads[0]!.id, threads[4]!.id] },
  });
});

it('takes conversations out of the folder that the person looks at', () => {
  const [inbox, spam] = ['inbox', 'spam'].map(role => new Folder({ id: `folders-${role}`, role }));
  const threads = [thread('folders', { folders: [inbox, spam] })];
  const from = (folder: Folder) => ({ threads, from: { categoriesInView: () => [folder] } });
  expect([
    ...TaskFactory.tasksForMovingToTrash(from(spam!)),
    ...TaskFactory.tasksForMovingToTrash(from(inbox!)),
    ...TaskFactory.tasksForMarkingNotSpam(from(inbox!)),
  ]).toMatchObject(['spam', 'inbox', 'spam'].map(role => ({ previousFolder: { role } })));
});

it('takes of each conversation what lies in the folders in view, and nothing from the target', () => {
  const folder = (role: string) => new Folder({ id: `folders-${role}`, role, path: role });
  const places = [['inbox', 'sent'], ['sent', 'trash'], ['trash'], ['archive']];
  const threads = places.map(roles => thread('folders', { folders: roles.map(folder) }));
  const names = new Map(threads.map(({ id }, index) => [id, String(places[index])]));
  const movesFrom = (roles: string[], to: string) => {
    const from = { categoriesInView: () => roles.map(folder) };
    return TaskFactory.tasksForMovingTo(folder(to), { threads, from }).map(
      ({ previousFolder, isPreviousGuessed, threadIds }) =>
        `${isPreviousGuessed ? 'guessed ' : ''}${previousFolder.role}: ${threadIds.map(id => names.get(id)).join(' ')}`,
    );
  };
  expect(movesFrom(['sent'], 'trash')).toEqual([
    ...['sent: inbox,sent sent,trash', 'guessed trash: trash', 'guessed archive: archive'],
  ]);
  expect(movesFrom(['inbox', 'sent', 'trash', 'archive'], 'trash')).toEqual([
    ...['inbox: inbox,sent', 'sent: inbox,sent sent,trash', 'archive: archive'],
  ]);
  // Such a move takes the rest of the conversation along.
  expect(movesFrom(['sent', 'inbox', 'trash', 'archive'], 'plans')).toEqual([
    ...['sent: sent,trash', 'inbox: inbox,sent', 'trash: trash', 'archive: archive'],
  ]);
});

it('can put back what a search has found in several folders', () => {
  const folder = (name: string, role?: string) => new Folder({ id: name, path: name, role });
  const [inbox, sent, plans] = [folder('inbox', 'inbox'), folder('sent', 'sent'), folder('plans')];
  const archive = folder('folders-archive', 'archive');
  const places = [[inbox], [plans], [sent, plans, inbox], [sent], [archive, sent]];
  const threads = places.map(folders => thread('folders', { folders }));
  const tasks = TaskFactory.tasksForArchiving({ threads, from: { categoriesInView: () => [] } });
  expect(
    tasks.map(task => [
      task.createUndoTask().canBeUndone,
      (task as ChangeFolderTask).previousFolder.id,
      task.threadIds,
    ]),
  ).toEqual([
    // Not from Sent: what the person wrote in a conversation stays there, and so does what was filed.
    [true, 'inbox', [threads[0]!.id, threads[2]!.id]],
    [true, 'plans', [threads[1]!.id]],
    [true, 'sent', [threads[3]!.id]],
    [true, 'folders-archive', [threads[4]!.id]],
  ]);
});

it('archives out of the inbox at Gmail, in whichever list and however often the person does it', () => {
  const [inbox, work, family] = ['gmail-inbox', 'work', 'family'].map(id => new Folder({ id }));
  const trash = new Folder({ id: 'trash', role: 'trash' });
  const archivedFrom = (shown: Folder, ...places: Folder[][]) => {
    const threads = places.map(folders => thread('gmail', { folders }));
    const from = { categoriesInView: () => [shown] };
    const tasks = TaskFactory.tasksForArchiving({ threads, from }) as ChangeFolderTask[];
    const indexOf = (id: string) => threads.findIndex(one => one.id === id);
    return tasks.map(task => [task.previousFolder.id, ...task.threadIds.map(indexOf)]);
  };
  // The second is archived already, and goes on to show under its label.
  const places = [[inbox!, work!], [work!], [family!, inbox!]];
  expect(archivedFrom(work!, ...places)).toEqual([['gmail-inbox', 0, 2]]);
  // Found in the trash, say, it is to come back from there, and what is new in its conversation stays.
  expect(archivedFrom(trash, [inbox!, trash], [work!, trash])).toEqual([['trash', 0, 1]]);
});

it('brings all threads into one state, on the server of each account', () => {
  const [a, b] = [thread('folders'), thread('labels', { unread: true, starred: true })];
  const read = TaskFactory.tasksForInvertingUnread({ threads: [a, b], canBeUndone: false });
  expect(read).toMatchObject([
    { accountId: 'folders', threadIds: [a.id], unread: false, canBeUndone: false },
    { accountId: 'labels', threadIds: [b.id], unread: false, canBeUndone: false },
  ]);
  expect(TaskFactory.tasksForInvertingUnread({ threads: [a] })).toMatchObject([
    { unread: true, canBeUndone: true },
  ]);
  expect(TaskFactory.tasksForInvertingStarred({ threads: [a, b] })).toMatchObject([
    { accountId: 'folders', starred: false },
    { accountId: 'labels', starred: false },
  ]);
  expect(TaskFactory.tasksForInvertingStarred({ threads: [a] })).toMatchObject([{ starred: true }]);
  expect(() => TaskFactory.tasksForArchiving({ threads: [{ id: 'x' } as Thread] })).toThrow(
    'tasksForThreadsByAccountId: `threads` must be instances of Thread',
  );
});
