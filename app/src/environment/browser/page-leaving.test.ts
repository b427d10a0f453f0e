/*
 * Tests that the last words typed in a draft outlive a page that closes, a browser that is killed
 * and a service that is slow or away. The tests share one DraftBed and one database, opened before
 * the first and closed after the last, so each works on a draft id of its own. They type through
 * the changes of a draft session and then look at the stored row, the saves to repeat, the queued
 * task or the session's draft.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { DraftBed } from '../../../../testing/draft-bed';
import { ModelDatabase } from '../../../../testing/model-database';
import { replicaIn } from '../../../../testing/replica-in-process';
import { digestOfText } from '../../flux/models/utils/late-text-id';
import type { SyncbackDraftTask } from '../../flux/tasks/syncback-draft-task';

// Chosen as it loads, before the window is a browser's.
vi.mock('../../flux/stores/drafts/draft-storage', async () => ({
  draftStorage: (await import('../../flux/stores/drafts/hosted-drafts')).hostedDrafts,
}));

let bed: DraftBed;
let database: ModelDatabase;

beforeAll(async () => {
  bed = await DraftBed.open();
  // Only the page itself stores drafts here.
  bed.isEngineAwake = false;
  Object.assign(window.quenbyHost!.boot, { platform: 'browser' });
  database = new ModelDatabase(bed.page.folder);
  bed.modules.DatabaseStore._webDb = replicaIn(database);
});
afterAll(async () => {
  database.close();
  await bed.close();
});

it('waits until a browser that is busy with new mail has stored what was written last', async () => {
  const { writeInTurn } = await import('../../services/replica/write-queue');
  const { prepareToLeave, unloading } = await import('./page-leaving');
  // prepareToLeave asks only the callbacks registered with unloading. Those that the bed has
  // gathered must be handed over, or it would find nothing to wait for.
  for (const callback of bed.page.beforeUnload) unloading.addUnloadCallback(callback);
  const { DraftFactory, DraftStore } = bed.modules;
  const draft = await DraftFactory.createDraft({ id: 'draft-new', subject: 'Lunch', body: 'Hi' });
  const session = DraftStore._createSession(draft.headerMessageId, draft);
  const newMail = () => new Promise<void>(resolve => setTimeout(resolve, 1500));
  // Takes up the write queue for 1500 ms, half of the 3000 ms after which prepareToLeave resolves
  // in any case. It is not awaited, since the queue must still be busy when the subject changes.
  void writeInTurn(replicaIn(database), newMail);
  session.changes.add({ subject: 'Lunch at noon' });
  await prepareToLeave();
  const stored = database.sqlite.prepare("SELECT data FROM Message WHERE id = 'draft-new'").get();
  expect(JSON.stringify(stored)).toContain('Lunch at noon');
});

it('has the next page deliver what was written right before the browser was killed', async () => {
  const { noteSave, rememberUndelivered, savesToRepeat } =
    await import('../../services/replica/local-drafts');
  const { DraftFactory, DraftStore } = bed.modules;
  const draft = await DraftFactory.createDraft({ id: 'draft-killed', body: 'Hi' });
  const { changes } = DraftStore._createSession(draft.headerMessageId, draft);
  // Forgets tasks from earlier tests, so that the empty list expected below speaks of this draft
  // alone.
  bed.tasks.length = 0;
  changes.add({ body: 'Hi B' });
  changes.add({ body: 'Hi Ben' });
  const replica = bed.modules.DatabaseStore._webDb!;
  const repeated = async () => {
    await rememberUndelivered(replica, draft.accountId);
    const saves = await savesToRepeat(replica, draft.accountId);
    return saves.find(({ headerMessageId }) => headerMessageId === draft.headerMessageId);
  };
  // The known text is the one from before the typing, "Hi", and not the "Hi B" in between.
  const save = { draft: { body: 'Hi Ben' }, knownTexts: [digestOfText('Hi')] };
  // Nobody commits here, so the test asks again until the typed text turns up. The 15 seconds stay
  // below the test's own limit of 20.
  await expect.poll(repeated, { timeout: 15_000 }).toMatchObject(save);
  expect(bed.tasks).toEqual([]);
  // Whoever goes on there before the service can be reached has seen no more than that text.
  const next = new bed.modules.SyncbackDraftTask({ draft, knownTexts: ['later'] });
  await noteSave(replica, next);
  // noteSave changes the task it is given: the remembered digest comes first, and the task's own
  // "later" stays behind it.
  expect(next.knownTexts).toEqual([digestOfText('Hi'), 'later']);
  changes.clearDelayedCommit();
}, 20_000);

it('knows what a new connection has brought to the service while somebody was writing', async () => {
  const { noteFailure, savesToRepeat } = await import('../../services/replica/local-drafts');
  const { Actions, DraftFactory, DraftStore, DatabaseStore } = bed.modules;
  const draft = await DraftFactory.createDraft({ id: 'draft-train', body: 'Hi' });
  const { headerMessageId, accountId } = draft;
  const { changes } = DraftStore._createSession(headerMessageId, draft);
  changes.add({ body: 'Hi Be' });
  noteFailure({ id: '', accountId, headerMessageId });
  const repeated = async () => {
    const saves = await savesToRepeat(DatabaseStore._webDb!, accountId);
    return saves.filter(save => save.headerMessageId === headerMessageId);
  };
  await expect.poll(repeated, { timeout: 15_000 }).toMatchObject([{ draft: { body: 'Hi Be' } }]);
  // Plays the new connection: "Hi Be" is queued for the service while the session is still open.
  // The commit below must therefore count that text among the known ones, or the service's copy
  // would look like somebody else's.
  Actions.queueTasks(await repeated());
  changes.add({ body: 'Hi Ben' });
  await changes.commit();
  const last = bed.tasksOf<SyncbackDraftTask>('SyncbackDraftTask').at(-1);
  expect(last).toMatchObject({ draft: { body: 'Hi Ben' } });
  expect(last!.knownTexts).toContain(digestOfText('Hi Be'));
}, 20_000);

it('keeps the last words when a slow service sends an older text back', async () => {
  const { noteSave } = await import('../../services/replica/local-drafts');
  const { DraftFactory, DraftStore, DatabaseStore } = bed.modules;
  const draft = await DraftFactory.createDraft({ id: 'draft-slow', body: 'Hi' });
  const session = DraftStore._createSession(draft.headerMessageId, draft);
  // A copy from before the typing, persisted at the end as the late answer of the service. By then
  // "Hi Ben" has been committed and its save noted.
  const older = Object.assign(draft.clone(), { body: 'Hi' });
  session.changes.add({ body: 'Hi Ben' });
  await session.changes.commit();
  const last = bed.tasksOf<SyncbackDraftTask>('SyncbackDraftTask').at(-1)!;
  await noteSave(DatabaseStore._webDb!, last);
  bed.mail.persist(older);
  expect(session.draft()!.body).toBe('Hi Ben');
});
