import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { DraftBed } from '../../../../../testing/draft-bed';
import { ModelDatabase } from '../../../../../testing/model-database';
import { replicaIn } from '../../../../../testing/replica-in-process';
import type { Task } from '../../tasks/task';

let bed: DraftBed;
let database: ModelDatabase;
let halves: typeof import('./desktop-drafts') & typeof import('./hosted-drafts');

beforeAll(async () => {
  bed = await DraftBed.open();
  database = new ModelDatabase(bed.page.folder);
  halves = { ...(await import('./desktop-drafts')), ...(await import('./hosted-drafts')) };
});
beforeEach(() => void (bed.tasks.length = 0));
afterAll(async () => {
  database.close();
  await bed.close();
});

async function save(fields: object = {}) {
  const { Actions, DraftFactory, SyncbackDraftTask } = bed.modules;
  const draft = await DraftFactory.createDraft({ subject: 'Lunch', body: 'Hi', ...fields });
  draft.id ??= `draft-${draft.headerMessageId}`;
  const task = new SyncbackDraftTask({ draft });
  Actions.queueTask(task);
  return task;
}

const stored = ({ headerMessageId }: { readonly headerMessageId: string }) => {
  const { DatabaseStore, Message } = bed.modules;
  return DatabaseStore.findAll<any>(Message, { headerMessageId, draft: true });
};

async function queuedBy(act: () => Promise<void>): Promise<Task[]> {
  const { Actions } = bed.modules;
  const queued: Task[] = [];
  const stops = [
    Actions.queueTask.listen(task => queued.push(task)),
    Actions.queueTasks.listen(tasks => queued.push(...tasks)),
  ];
  await act();
  for (const stop of stops) stop();
  return queued;
}

describe.each(['desktopDrafts', 'hostedDrafts'] as const)('%s', half => {
  const isHosted = half === 'hostedDrafts';
  beforeEach(() => {
    bed.modules.DatabaseStore._webDb = isHosted ? replicaIn(database) : undefined;
    // A browser does not wait for the hosted service.
    bed.isEngineAwake = !isHosted;
  });

  it('keeps a draft until nobody wants it any more', async () => {
    const storage = halves[half];
    const task = await save();
    expect(await storage.keep(task)).toBe(true);
    const [draft] = await stored(task);
    expect(draft).toMatchObject({ subject: 'Lunch' });
    expect(await storage.drop(draft, true)).toBe(true);
    expect(await stored(task)).toEqual([]);
    const { id } = draft;
    expect(bed.tasksOf('DestroyDraftTask')).toMatchObject([{ messageIds: [id], keepsFiles: true }]);
    const neverSaved = { accountId: 'home', headerMessageId: 'never@example.org' };
    expect(await storage.drop(neverSaved)).toBe(false);
  });

  it('leaves a draft that has moved on only where it is now', async () => {
    const storage = halves[half];
    const former = await save({ id: `former ${half}` });
    await storage.keep(former);
    const [copy] = await stored(former);
    const { headerMessageId } = former;
    await storage.keep(await save({ headerMessageId, accountId: 'work', id: `moved ${half}` }));
    const queued = await queuedBy(() => storage.dropFormerCopy(copy, false));
    expect(await stored(former)).toMatchObject([{ accountId: 'work' }]);
    expect(queued).toMatchObject([{ accountId: 'home', messageIds: [copy.id] }]);
  });

  it('asks nobody to delete it in a mailbox that the person has lost', async () => {
    const storage = halves[half];
    const former = await save({ id: `lost ${half}`, accountId: 'lost' });
    await storage.keep(former);
    const [copy] = await stored(former);
    const { headerMessageId } = former;
    await storage.keep(await save({ headerMessageId, id: `kept ${half}` }));
    const queued = await queuedBy(() => storage.dropFormerCopy(copy, false));
    expect(queued.map(({ accountId }) => accountId)).not.toContain('lost');
    if (isHosted) expect(await stored(former)).toMatchObject([{ accountId: 'home' }]);
  });

  it('says so when nobody has taken the draft', async () => {
    bed.isEngineAwake = false;
    bed.modules.DatabaseStore._webDb = undefined;
    const task = await save();
    vi.useFakeTimers();
    const keeping = expect(halves[half].keep(task)).rejects.toThrow('could not be saved');
    await vi.advanceTimersByTimeAsync(20_000);
    vi.useRealTimers();
    await keeping;
  });
});

it('deletes what waits on disk for a sync engine, unless its older copy has to wait as well', async () => {
  const { writeDraftSaves } = await import('../../drovan/stored-draft-saves');
  const { desktopDrafts } = halves;
  const { Actions } = bed.modules;
  const cancelled: (Task | string)[] = [];
  const stop = Actions.cancelTask.listen(task => cancelled.push(task));
  const task = await save();
  await writeDraftSaves('home', [task.toJSON() as never]);
  const { headerMessageId } = task;
  expect(await desktopDrafts.waitingSaveOf(headerMessageId)).toMatchObject({ id: task.id });
  await desktopDrafts.drop({ id: 'older copy', accountId: 'home', headerMessageId });
  expect(cancelled).toEqual([]);
  expect(await desktopDrafts.drop({ accountId: 'home', headerMessageId })).toBe(true);
  expect(cancelled).toMatchObject([{ id: task.id }]);
  stop();
});
