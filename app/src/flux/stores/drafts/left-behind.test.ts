import { afterAll, beforeAll, expect, it } from 'vitest';
import { DraftBed } from '../../../../../testing/draft-bed';

let bed: DraftBed;

beforeAll(async () => {
  bed = await DraftBed.open();
});
afterAll(() => bed.close());

it('deletes new messages in which nobody had written when the program was killed, and no others', async () => {
  const { deleteLeftBehind } = await import('./left-behind');
  const { DraftStore, Message } = bed.modules;
  const draft = (id: string, fields: object = {}) =>
    new Message({
      ...{ id, headerMessageId: `${id}@example.org`, accountId: 'home', draft: true },
      ...{ body: '', date: new Date(0), pristine: true, ...fields },
    });
  const drafts = [
    draft('left'),
    draft('written', { pristine: false }),
    draft('answer', { replyToHeaderMessageId: 'question@example.org' }),
    draft('new', { date: new Date() }),
    draft('open'),
  ];
  bed.mail.persist(...drafts);
  DraftStore._createSession('open@example.org', drafts.at(-1));
  await deleteLeftBehind();
  expect(bed.tasks).toMatchObject([{ messageIds: ['left'], ifOnlyBegun: true }]);
});
