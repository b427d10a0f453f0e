/*
 * Follows drafts and departing mail while an account's sync engine is refused, running or crashed.
 * The tests share one DraftBed and build on each other: the account starts out refused, gets its
 * engine back in the second test, and loses it to crashes in the last. They look at the drafts
 * file, at the lines told to engines and at the answers of departingMail(). Much of the work goes
 * on after a call returns, which is why many checks sit inside `eventually`.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { DraftBed } from '../../../testing/draft-bed';
import { eventually } from '../../../testing/page-in-process';
import type { Message } from './models/message';
import type { Task } from './tasks/task';

const ann = { id: 'ann', name: 'Ann', emailAddress: 'ann@example.org', __cls: 'Account' };

let bed: DraftBed;

/** A main window whose only account has been refused, also in an earlier run of the program. */
beforeAll(async () => {
  // One hour in milliseconds, far beyond the end of the tests.
  const inAnHour = Date.now() + 3_600_000;
  const rest = { refusals: 2, until: inAnHour, untilAskedFor: inAnHour };
  const refused = { syncState: 'invalid', syncError: { rest } };
  const accounts = [{ ...ann, provider: 'imap', settings: {}, ...refused }];
  bed = await DraftBed.open({ settings: { accounts, accountsVersion: 1 } });
  bed.isEngineAwake = false;
  const { DraftFactory, SyncbackDraftTask } = bed.modules;
  const draft = await DraftFactory.createDraft({ headerMessageId: 'earlier', body: 'Yesterday' });
  // The file is there before the bridge is created, as if left by an earlier run. The second test
  // opens this draft by its id 'earlier'.
  await writeFile(diskPath(), JSON.stringify([new SyncbackDraftTask({ draft })]));
  // Loaded once the bed is open. The imports of Message and Task at the top are types and load
  // nothing.
  const { DrovanBridge } = await import('./drovan-bridge');
  Object.assign(AppEnv, { drovanBridge: new DrovanBridge() });
});
afterAll(() => bed.close());

/**
 * Lists the drafts of queued tasks in the order in which they were told; other lines give an empty
 * list, which flatMap drops.
 */
const draftsToldToEngines = () =>
  bed.page.toldToEngines().flatMap(line => (line?.type === 'queue-task' ? line.task.draft : []));

/**
 * A function, because the bed has no folder to ask for until beforeAll has run.
 */
const diskPath = () => join(bed.page.folder, 'drovan-ann.drafts');
const onDisk = () => readFile(diskPath(), 'utf8');

/** A new draft, saved after each text and then closed. */
async function write(...texts: readonly string[]): Promise<Message> {
  const { DraftFactory, DraftStore } = bed.modules;
  const draft = await DraftFactory.createDraft({ subject: 'Lunch' });
  const session = DraftStore._createSession(draft.headerMessageId, draft);
  for (const body of texts) {
    session.changes.add({ body });
    // Waiting for each commit makes every text a save of its own, so a later one has an earlier
    // one to replace.
    await session.changes.commit();
  }
  DraftStore._doneWithSession(session);
  return draft;
}

it('keeps only the newest text of a draft, and shows each once', async () => {
  const { Actions, DatabaseStore, DraftFactory, SyncbackDraftTask } = bed.modules;
  const texts: unknown[] = [];
  // Collects the text of each draft task that the database announces, so one shown twice would
  // also stand in the list twice.
  const stop = DatabaseStore.listen(({ objects }) => {
    for (const task of objects) {
      if (task instanceof SyncbackDraftTask) texts.push(task.draft.body);
    }
  });
  const draft = await DraftFactory.createDraft();
  // As two windows do that have the same draft.
  const saves = ['Old', 'New'].map(
    body => new SyncbackDraftTask({ draft: Object.assign(draft.clone(), { body }) }),
  );
  for (const save of saves) Actions.queueTask(save);
  await eventually(() => expect(texts).toEqual(['Old', 'New']));
  const other = await write('Other');
  // Checked without waiting: the save has been announced by the time write() returns.
  expect(texts).toEqual(['Old', 'New', 'Other']);
  stop();

  for (const unwanted of [draft, other]) Actions.destroyDraft(unwanted);
  // The next test counts the drafts handed to engines, so these have to be gone from the file
  // first.
  await eventually(async () => expect(await onDisk()).not.toMatch(/Old|New|Other/));
});

it('keeps what is written until the account has a sync engine again', async () => {
  const { Actions, DraftStore } = bed.modules;
  const { headerMessageId } = await write('At noon', 'At one');
  const earlier = await DraftStore.sessionForClientId('earlier');
  expect(earlier.draft()).toMatchObject({ body: 'Yesterday' });
  const opened = await DraftStore.sessionForClientId(headerMessageId);
  expect(opened.draft()).toMatchObject({ subject: 'Lunch', body: 'At one' });
  Actions.sendDraft(headerMessageId);
  await eventually(() => expect(bed.page.dialogs).toHaveLength(1));
  expect(bed.page.dialogs).toEqual([
    'Sorry, this message could not be sent. Quenby is unable to sync ann@example.org',
  ]);
  // The account is still refused, so neither the saves nor the attempt to send may have reached an
  // engine.
  expect(draftsToldToEngines()).toEqual([]);

  Actions.destroyDraft(await write('Unwanted'));
  // Once this draft is off the disk, the two counted below are the ones that remain.
  await eventually(async () => expect(await onDisk()).not.toContain('Unwanted'));
  // Accepting the account hands over what the file holds. 'At noon' is not among it, because 'At
  // one' took its place.
  Actions.updateAccount('ann', { syncState: 'ok' });
  await eventually(() => expect(draftsToldToEngines()).toHaveLength(2));
  expect(draftsToldToEngines()).toMatchObject([{ body: 'Yesterday' }, { body: 'At one' }]);

  // Plays the engine's answer: it reports the tasks still in the file as stored, by their ids, and
  // the file then shrinks to an empty list.
  const modelJSONs = JSON.parse(await onDisk()).map(({ id }: Task) => ({ id, __cls: 'Task' }));
  const answer = JSON.stringify({ type: 'persist', modelClass: 'Task', modelJSONs });
  AppEnv.drovanBridge.sendMessageToAccount('ann', { print: `${answer}\n` } as never);
  await eventually(async () => expect(await onDisk()).toBe('[]'));
});

it('has a hidden program go on for mail that can leave, not for that of a refused account', async () => {
  const { allMailHasLeft } = await import('./stores/drafts/departing-mail');
  const { TaskQueue } = await import('./stores/task-queue');
  const { SendDraftTask } = await import('./tasks/send-draft-task');
  // The test decides through this spy which tasks seem to be waiting.
  const queue = vi.spyOn(TaskQueue, 'queue');
  const draft = await bed.modules.DraftFactory.createDraft();
  queue.mockReturnValue([new SendDraftTask({ draft })]);
  const isLeaving = vi.fn();
  const allHasLeft = allMailHasLeft(isLeaving);
  // A second call shows that the look at the queue is repeated; 5000 is the time limit in
  // milliseconds.
  await vi.waitFor(() => expect(isLeaving).toHaveBeenCalledTimes(2), 5000);
  bed.modules.Actions.updateAccount('ann', { syncState: 'invalid' });
  await eventually(async () => {
    // Forgets earlier calls, then watches for 1.1 seconds. A call within that time fails this
    // attempt, and `eventually` tries again.
    isLeaving.mockClear();
    await new Promise(resolve => setTimeout(resolve, 1100));
    expect(isLeaving).not.toHaveBeenCalled();
  });
  let lastLook = 0;
  queue.mockImplementation(() => {
    // Notes the latest look at the now empty queue, against which the end of the wait is measured
    // below.
    lastLook = performance.now();
    return [];
  });
  await allHasLeft;
  // Somebody who comes back for a moment could send more by then.
  expect(performance.now() - lastLook).toBeLessThan(100);
  queue.mockRestore();
  // The tests that follow use the same account and need it accepted.
  bed.modules.Actions.updateAccount('ann', { syncState: 'ok' });
});

it('counts on a message that no engine has taken in yet', async () => {
  const { departingMail } = await import('./stores/drafts/departing-mail');
  const { SendDraftTask } = await import('./tasks/send-draft-task');
  const { Actions, DraftFactory, SyncbackDraftTask } = bed.modules;
  const draft = await DraftFactory.createDraft();
  const held = draft.clone();
  // Still held back for 5 seconds so that it can be undone. Such a draft has to count as leaving,
  // just like a send task.
  held.directlyAttachMetadata('send-later', { expiration: Date.now() + 5000, isUndoSend: true });
  for (const task of [new SendDraftTask({ draft }), new SyncbackDraftTask({ draft: held })]) {
    Actions.queueTask(task);
    // Asked at once, without `eventually`, because the message has to count from the moment it is
    // queued.
    expect(await departingMail()).toBe('leaving');
    Actions.cancelTask(task);
    // The next round must start from 'none', or its 'leaving' could still come from this task.
    await eventually(async () => expect(await departingMail()).toBe('none'));
  }
});

it('has whoever logs out wait for mail that can leave, also beside some that cannot', async () => {
  const { departingMail } = await import('./stores/drafts/departing-mail');
  const { TaskQueue } = await import('./stores/task-queue');
  const { SendDraftTask } = await import('./tasks/send-draft-task');
  const draft = await bed.modules.DraftFactory.createDraft();
  // The bed has no account 'refused', while 'ann' is accepted at this point, so one message can
  // leave and the other cannot.
  const tasks = ['ann', 'refused'].map(
    accountId => new SendDraftTask({ draft: Object.assign(draft.clone(), { accountId }) }),
  );
  const queue = vi.spyOn(TaskQueue, 'queue').mockReturnValue(tasks);
  // With both waiting, the plain question answers 'held-up' because of the one that is stuck. With
  // true, the one that can leave decides.
  const answers = [await departingMail(), await departingMail(true)];
  // Now the stuck message is alone, and even with true the answer is 'held-up'.
  queue.mockReturnValue(tasks.slice(1));
  answers.push(await departingMail(true));
  queue.mockRestore();
  expect(answers).toEqual(['held-up', 'leaving', 'held-up']);
});

it('sends at once what could still be taken back, when the person logs out', async () => {
  const { sendHeldMail } = await import('./stores/drafts/departing-mail');
  const { Actions, DatabaseStore, DraftFactory } = bed.modules;
  const inAMinute = Date.now() + 60_000;
  // The first alone is to be sent: the second was set by another computer, and the third lacks
  // isUndoSend.
  const schedules = [
    { expiration: inAMinute, isUndoSend: true, actionKey: 'send' },
    { expiration: inAMinute, isUndoSend: true, setBy: 'other-computer' },
    { expiration: inAMinute },
  ];
  const drafts = await Promise.all(
    schedules.map(async schedule => {
      const draft = await DraftFactory.createDraft();
      return draft.directlyAttachMetadata('send-later', schedule);
    }),
  );
  // Replaced once the drafts exist: the search finds these three, and queued tasks are recorded
  // instead of carried out.
  const find = vi.spyOn(DatabaseStore, 'findAll').mockResolvedValue(drafts as never);
  const queueTask = vi.spyOn(Actions, 'queueTask').mockReturnValue(undefined as never);
  await sendHeldMail();
  // toMatchObject also compares the length of arrays, so a second task would fail here.
  expect(queueTask.mock.calls).toMatchObject([
    [
      {
        modelHeaderMessageId: drafts[0]!.headerMessageId,
        value: { isUndoSend: true, actionKey: 'send' },
      },
    ],
  ]);
  const [[task]] = queueTask.mock.calls as unknown as [[{ value: { expiration: number } }]];
  // The task counts in seconds, the schedules above in milliseconds, hence the division. A time
  // that is not in the future means sending now.
  expect(task.value.expiration).toBeLessThanOrEqual(Date.now() / 1000);
  for (const spy of [find, queueTask]) spy.mockRestore();
});

it('tells of a full disk before what was written is lost, and before more is written', async () => {
  const { departingMail } = await import('./stores/drafts/departing-mail');
  const { OnlineStatusStore } = await import('./stores/online-status-store');
  const fill = (diskError: boolean) =>
    OnlineStatusStore.onSyncProcessStateReceived({ accountId: 'ann', diskError });
  fill(true);
  // A full disk alone gives no reason to wait; the answer changes with the unsaved draft below.
  expect(await departingMail()).toBe('none');
  // Not awaited, and a failing save must not end the run as an unhandled rejection.
  void write('On a full disk').catch(() => {});
  await eventually(async () => expect(await departingMail()).toBe('unsaved'));

  // The list still holds dialogs of earlier tests, which would spoil the comparison.
  bed.page.dialogs.length = 0;
  const told = draftsToldToEngines().length;
  bed.modules.Actions.composeNewBlankDraft();
  expect(bed.page.dialogs).toMatchObject([{ title: 'Drafts cannot be saved: your disk is full.' }]);
  // The count has not moved, so no further draft has gone to an engine.
  expect(draftsToldToEngines()).toHaveLength(told);
  fill(false);
  expect(await departingMail()).toBe('none');
});

it('waits for a meeting whose guests are to be told, but not for a calendar that is away for long', async () => {
  const { departingMail } = await import('./stores/drafts/departing-mail');
  const { TaskQueue } = await import('./stores/task-queue');
  const { EventRSVPTask } = await import('./tasks/event-rsvp-task');
  const { SyncbackEventTask } = await import('./tasks/syncback-event-task');
  const letters = [{ id: 'moved-letter' }];
  const queue = vi.spyOn(TaskQueue, 'queue');
  for (const TaskClass of [SyncbackEventTask, EventRSVPTask]) {
    // The same task at two ages: just queued it counts as leaving, after an hour (3,600,000 ms) it
    // no longer does.
    const waiting = (queuedAt: number) => [
      new TaskClass({ accountId: 'ann', status: 'remote', letters, queuedAt }),
    ];
    queue.mockReturnValue(waiting(Date.now()));
    expect(await departingMail()).toBe('leaving');
    queue.mockReturnValue(waiting(Date.now() - 3_600_000));
    expect(await departingMail()).toBe('none');
  }
  queue.mockRestore();
});

it('has on disk what is written while a sync engine rests after its crashes', async () => {
  // The process ids in the order in which they were told; lines without one drop out. Index 1 is
  // therefore the engine that followed the first.
  const engines = () => bed.page.toldToEngines().flatMap(line => line?.pid ?? []);
  // SIGKILL cannot be caught, so the engine ends without a chance to tidy up, as in a crash.
  process.kill(engines()[0], 'SIGKILL');
  await eventually(() => expect(engines()).toHaveLength(2));
  process.kill(engines()[1], 'SIGKILL');
  // After the first crash a new engine came; after the second the account is left without a
  // client, and the draft is written in that pause.
  await eventually(() => expect(AppEnv.drovanBridge.clients().size).toBe(0));
  void write('In the pause');
  await eventually(async () => expect(await onDisk()).toContain('In the pause'));
});
