import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Folder } from '../../../src/flux/models/folder';
import { Label } from '../../../src/flux/models/label';
import { Thread } from '../../../src/flux/models/thread';
import { snoozeThreads } from './snooze-actions';
import { snoozedUntilMessage } from './snooze-moves';
import { SnoozeStore } from './snooze-store';
import { PLUGIN_ID } from './snoozed-thread';

const { hub } = vi.hoisted(() => ({
  hub: {
    queued: [] as any[],
    refuses: (_task: any): boolean => false,
    categories: [] as any[],
    stored: [] as any[],
    /** Ids of conversations that another page brings back. */
    left: [] as string[],
    tell: (_record: object) => {},
    closePopover: (() => {}) as () => void,
  },
}));
vi.mock('quenby-exports', async () => {
  const queueTask = (task: any) => {
    if (hub.refuses(task)) throw new Error('Refused');
    task.willBeQueued();
    hub.queued.push(task);
  };
  return {
    ...(await import('../../../src/flux/announcement')),
    ...(await import('../../../src/flux/models/label')),
    ...(await import('../../../src/flux/tasks/change-folder-task')),
    ...(await import('../../../src/flux/tasks/change-labels-task')),
    ...(await import('../../../src/flux/tasks/syncback-metadata-task')),
    ...(await import('../../../src/intl')),
    DateUtils: await import('../../../src/date-utils'),
    Actions: {
      queueTask,
      queueTasks: (tasks: object[]) => tasks.forEach(queueTask),
      closePopover: () => hub.closePopover(),
    },
    CategoryStore: {
      getCategoryByRole: (id: string, role: string) =>
        hub.categories.find(one => one.accountId === id && one.role === role) ?? null,
      getInboxCategory: (id: string) =>
        hub.categories.find(one => one.accountId === id && one.role === 'inbox') ?? null,
    },
    DatabaseStore: {
      listen: (listener: (record: object) => void) => {
        hub.tell = listener;
        return () => (hub.tell = () => {});
      },
      modelify: async (_class: object, ids: string[]) =>
        hub.stored.filter(({ id }) => ids.includes(id)),
    },
    claimDeeds: async (_accountId: string, deeds: readonly string[]) => deeds,
    claimMoments: async (_accountId: string, threads: readonly Thread[]) =>
      threads.filter(({ id }) => !hub.left.includes(id)),
    Thread: (await import('../../../src/flux/models/thread')).Thread,
    DraftFactory: {
      createDraftForResurfacing: async ({ id }: Thread, _message: null, body: string) => {
        if (id === 'broken') throw new Error('No message');
        return { id, body };
      },
    },
    SendDraftTask: {
      forSending: (draft: object, options: object) => ({ draft, ...options, willBeQueued() {} }),
    },
    TaskFactory: await import('../../../src/flux/tasks/task-factory'),
  };
});
vi.mock('../../../src/flux/stores/category-store', () => ({ CategoryStore: {} }));

const UNTIL = '2027-01-02T08:00:00Z';
const appEnv = {
  config: { get: vi.fn((_path: string): unknown => false), onDidChange: () => {} },
  isMainWindow: vi.fn(() => true),
  reportError: vi.fn(),
  showErrorDialog: vi.fn(),
};

const place = (accountId: string, role: string) =>
  new (accountId === 'bob' ? Label : Folder)({ id: `${accountId}-${role}`, accountId, role });
const inRole = (accountId: string, role: string) => {
  const found = hub.categories.find(one => one.accountId === accountId && one.role === role);
  return accountId === 'bob' ? { labels: [found], folders: [] } : { folders: [found], labels: [] };
};
function thread(id: string, accountId: string, role = 'inbox', secondsFromNow?: number): Thread {
  const made = new Thread({ id, accountId, unread: false, ...inRole(accountId, role) });
  if (secondsFromNow === undefined) return made;
  const expiration = Date.now() + secondsFromNow * 1000;
  return made.directlyAttachMetadata(PLUGIN_ID, { expiration });
}
async function expire(...objects: Thread[]): Promise<void> {
  hub.tell({ type: 'metadata-expiration', objectClass: 'Thread', objects });
  await new Promise(resolve => setTimeout(resolve));
}
/** The engine has done the last move, as far as the conversations were still waiting. */
const finishMoves = (...returned: Thread[]) => {
  hub.stored = returned;
  const moves = hub.queued.filter(({ onlyFromPrevious }) => onlyFromPrevious);
  for (const task of moves) {
    const own = returned.filter(({ accountId }) => accountId === task.accountId);
    Object.assign(task, { status: 'complete', threadIds: own.map(({ id }) => id) });
  }
  hub.tell({ type: 'persist', objectClass: 'Task', objects: moves });
};
const summaries = () =>
  hub.queued.map(({ constructor, threadIds, modelId, folder, labelsToAdd, value, draft }) =>
    [
      constructor.name,
      threadIds ?? modelId ?? draft?.id,
      folder?.id ?? labelsToAdd?.[0].id ?? value?.expiration,
    ].join(' '),
  );

beforeEach(() => {
  vi.stubGlobal('AppEnv', appEnv);
  vi.clearAllMocks();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  appEnv.config.get.mockReturnValue(false);
  appEnv.isMainWindow.mockReturnValue(true);
  hub.queued = [];
  hub.left = [];
  hub.refuses = () => false;
  hub.categories = ['ann', 'bob'].flatMap(id => [place(id, 'inbox'), place(id, 'snoozed')]);
  SnoozeStore.activate();
});
afterEach(() => SnoozeStore.deactivate());

it('moves each conversation to where its own account keeps them, and notes when it wakes', () => {
  snoozeThreads([thread('a', 'ann'), thread('b', 'bob'), thread('c', 'ann')], UNTIL, 'Tomorrow');
  const seconds = Date.parse(UNTIL) / 1000;
  expect(summaries()).toEqual([
    'ChangeFolderTask a,c ann-snoozed',
    'ChangeLabelsTask b bob-snoozed',
    ...['a', 'b', 'c'].map(id => `SyncbackMetadataTask ${id} ${seconds}`),
  ]);
  const [folderMove, labelMove] = hub.queued;
  expect(folderMove.canBeUndone && labelMove.canBeUndone).toBe(true);
  expect(labelMove.labelsToRemove[0].id).toBe('bob-inbox');
  expect(folderMove.description()).toBe(snoozedUntilMessage(new Date(UNTIL)));
  expect(snoozedUntilMessage()).toBe('Snoozed');
});

it.each([
  ['a time that was not taken', ({ pluginId }: any) => Boolean(pluginId), 2],
  ['everything', () => true, 0],
])('puts back what it can, and says so, after a refusal of %s', (_what, refuses, moves) => {
  hub.refuses = refuses;
  hub.closePopover = vi.fn();
  snoozeThreads([thread('a', 'ann')], UNTIL, 'Tomorrow');
  expect(summaries()).toHaveLength(moves);
  if (moves > 0) expect(summaries()[1]).toBe('ChangeFolderTask a ann-inbox');
  expect(hub.closePopover).toHaveBeenCalled();
  expect(appEnv.showErrorDialog).toHaveBeenCalledWith(
    'Sorry, we were unable to save your snooze settings. Refused',
  );
});

it('wakes only what has waited long enough and still waits', async () => {
  await expire(
    thread('past', 'ann', 'snoozed', -5),
    thread('future', 'ann', 'snoozed', 60),
    thread('taken out', 'ann', 'inbox', -5),
    thread('of another feature', 'ann', 'snoozed'),
  );
  expect(summaries()).toEqual([
    'SyncbackMetadataTask past ',
    'SyncbackMetadataTask taken out ',
    'ChangeFolderTask past ann-inbox',
  ]);
  expect(hub.queued.at(-1)).toMatchObject({
    onlyFromPrevious: true,
    previousFolder: { id: 'ann-snoozed' },
  });
});

it('draws attention only to what has come back', async () => {
  await expire(...['back', 'filed', 'gone on'].map(id => thread(id, 'ann', 'snoozed', -5)));
  hub.queued.splice(0, 3);
  expect(summaries()).toEqual(['ChangeFolderTask back,filed,gone on ann-inbox']);
  finishMoves(thread('back', 'ann'), thread('gone on', 'ann', 'snoozed'));
  await vi.waitFor(() => expect(summaries()).toContain('ChangeUnreadTask back '));
});

it('wakes in the main window alone', async () => {
  appEnv.isMainWindow.mockReturnValue(false);
  await expire(thread('past', 'ann', 'snoozed', -5));
  expect(hub.queued).toEqual([]);
});

it('wakes once what it is told of again, and what another page has left', async () => {
  const [ours, theirs] = ['ours', 'theirs'].map(id => thread(id, 'ann', 'snoozed', -5));
  hub.left = ['theirs'];
  await expire(ours!, theirs!);
  await expire(ours!, theirs!);
  const moves = () => summaries().filter(summary => summary.startsWith('ChangeFolderTask'));
  expect(moves()).toEqual(['ChangeFolderTask ours ann-inbox']);
  hub.left = [];
  await expire(ours!, theirs!);
  expect(moves().slice(1)).toEqual(['ChangeFolderTask theirs ann-inbox']);
});

it('brings each to the top by a silent message, also after one that fails', async () => {
  appEnv.config.get.mockReturnValue(true);
  await expire(...['a', 'broken', 'c'].map(id => thread(id, 'ann', 'snoozed', -5)));
  finishMoves(...['a', 'broken', 'c'].map(id => thread(id, 'ann')));
  const sent = () => hub.queued.filter(({ draft }) => draft);
  await vi.waitFor(() => expect(sent().map(({ draft }) => draft.id)).toEqual(['a', 'c']));
  expect(sent().every(({ silent }) => silent)).toBe(true);
  expect(appEnv.reportError).toHaveBeenCalledTimes(1);
  expect(summaries()).not.toContainEqual(expect.stringContaining('Unread'));
});
