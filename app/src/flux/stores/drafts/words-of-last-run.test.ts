import { afterAll, beforeAll, expect, it } from 'vitest';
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
  const write = async (subject: string, savedSecondsAgo: number | null) => {
    const draft = await DraftFactory.createDraft({ subject, body: 'Last words', pristine: false });
    await desktopDrafts.writeDown(new SyncbackDraftTask({ draft }));
    if (savedSecondsAgo === null) return;
    const date = new Date(Date.now() - savedSecondsAgo * 1000);
    const saved = new Message({ ...draft, id: subject, body: 'Words', date });
    bed.mail.persist(saved);
  };
  await write('unsaved', 10);
  await write('saved', 0);
  await write('deleted', null);
  expect((await readWords()).size).toBe(3);
  await saveWordsOfLastRun();
  expect(bed.tasks).toMatchObject([{ draft: { subject: 'unsaved', body: 'Last words' } }]);
  expect((await readWords()).size).toBe(0);
});
