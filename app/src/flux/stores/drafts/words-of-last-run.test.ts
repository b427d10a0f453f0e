/*
 * Runs the recovery of last words over four drafts that differ in what the database has of them,
 * then looks at which tasks were queued and which notes are left on disk.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { DraftBed } from '../../../../../testing/draft-bed';

let bed: DraftBed;

beforeAll(async () => {
  bed = await DraftBed.open();
});
afterAll(() => bed.close());

it('saves what was written right before the end, unless that is saved or nobody wants it', async () => {
  const { Actions, DraftFactory, Message, SyncbackDraftTask } = bed.modules;
  Actions.queueTasks.listen(tasks => tasks.forEach(task => Actions.queueTask(task)));
  const { desktopDrafts } = await import('./desktop-drafts');
  const { saveWordsOfLastRun } = await import('./words-of-last-run');
  const { readWords } = await import('./unsaved-words');
  // The note is written first and the copy is dated afterwards: 0 gives a date no earlier than the
  // note, so nothing is left to save, while 10 gives one that is still nine seconds older after
  // the added second. Null leaves the database without the draft.
  const write = async (subject: string, savedSecondsAgo: number | null) => {
    const draft = await DraftFactory.createDraft({ subject, body: 'Last words', pristine: false });
    await desktopDrafts.writeDown(new SyncbackDraftTask({ draft }));
    if (savedSecondsAgo === null) return;
    const date = new Date(Date.now() - savedSecondsAgo * 1000);
    const saved = new Message({ ...draft, id: subject, body: 'Words', date });
    bed.mail.persist(saved);
  };
  await write('unsaved', 10);
  await write('refused', 10);
  await write('saved', 0);
  await write('deleted', null);
  expect((await readWords()).size).toBe(4);
  // Taken before the spy replaces it, or the mock would call itself without end.
  const { keep } = desktopDrafts;
  vi.spyOn(desktopDrafts, 'keep').mockImplementation(async save => {
    // As when the sync engine of its account takes too long to start.
    if (save.draft.subject === 'refused') throw new Error('The draft could not be saved.');
    return keep(save);
  });
  const report = vi.spyOn(AppEnv, 'reportError').mockImplementation(() => {});
  await saveWordsOfLastRun();
  expect(report).toHaveBeenCalledOnce();
  const saved = bed.tasksOf<InstanceType<typeof SyncbackDraftTask>>('SyncbackDraftTask');
  // The refused one is here too, since its task is queued before keep() throws.
  expect(saved.map(({ draft }) => `${draft.subject}: ${draft.body}`).sort()).toEqual([
    'refused: Last words',
    'unsaved: Last words',
  ]);
  // It may be lost yet.
  expect((await readWords()).size).toBe(1);
});
