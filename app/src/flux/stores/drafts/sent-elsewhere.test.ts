import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { DraftBed } from '../../../../../testing/draft-bed';
import { eventually } from '../../../../../testing/page-in-process';

let bed: DraftBed;
beforeAll(async () => void (bed = await DraftBed.open({ windowType: 'thread-popout' })));
afterAll(() => bed.close());

it('lets nobody write in a window of a conversation while its answer is sent from another', async () => {
  const { DraftFactory, DraftStore, SendDraftTask } = bed.modules;
  const draft = await DraftFactory.createDraft({ subject: 'Lunch', body: '<div>Hi</div>' });
  const { headerMessageId } = draft;
  const task = new SendDraftTask({ draft, status: 'remote' });
  bed.mail.persist(task);
  await eventually(() => expect(DraftStore.isSendingDraft(headerMessageId)).toBe(true));
  // Only the main window is told of that.
  bed.mail.persist(Object.assign(task, { status: 'complete', error: { key: 'send-failed' } }));
  await eventually(() => expect(DraftStore.isSendingDraft(headerMessageId)).toBe(false));
});

it('leaves a draft that another device has sent, once none is left for other recipients', async () => {
  const { DraftFactory, DraftStore, Message } = bed.modules;
  const draft = await DraftFactory.createDraft({ subject: 'Brunch', body: '<div>Hi</div>' });
  const saved = new Message({ ...draft, id: 'brunch' });
  bed.mail.persist(saved);
  const session = await DraftStore.sessionForClientId(draft.headerMessageId);
  bed.mail.persist(new Message({ ...draft, id: 'sent brunch', draft: false }));
  await new Promise(resolve => setTimeout(resolve, 300));
  expect(session.isDestroyed).toBe(false);
  bed.mail.unpersist(saved);
  await eventually(() => expect(session.isDestroyed).toBe(true));
});

it.each(['<div>Hi Ben</div>', ''])(
  'goes on in what the sync engine has made of a draft that was sent elsewhere, having written %j',
  async written => {
    const { lateTextId } = await import('../../models/utils/late-text-id');
    const { DraftFactory, DraftStore, Message } = bed.modules;
    const draft = await DraftFactory.createDraft({ subject: 'Tea', body: '<div>Hi</div>' });
    const { accountId, headerMessageId } = draft;
    const saved = new Message({ ...draft, id: `tea ${written}` });
    bed.mail.persist(saved);
    const session = await DraftStore.sessionForClientId(headerMessageId);
    const { bodyEditorState } = session.draft()!;
    if (written) session.changes.add({ body: written });
    else
      session.changes.add(
        { bodyEditorState: { ...bodyEditorState, isFocused: true } },
        { skipSaving: true },
      );
    const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true);
    bed.tasks.length = 0;
    vi.mocked(AppEnv.newWindow).mockClear();
    const madeId = lateTextId(headerMessageId, '<div>Hi</div>');
    bed.mail.persist(new Message({ ...saved, id: `made ${written}`, headerMessageId: madeId }));
    bed.mail.persist(new Message({ ...saved, id: `sent ${written}`, draft: false }));
    bed.mail.unpersist(saved);
    // Its composer would have it saved as it goes.
    expect(session.isDestroyed).toBe(true);
    const window = expect.objectContaining({
      windowProps: expect.objectContaining({ headerMessageId: madeId }),
    });
    await eventually(() => expect(AppEnv.newWindow).toHaveBeenCalledWith(window));
    const saves = bed.tasksOf('SyncbackDraftTask');
    const save = { accountId, headerMessageId: madeId, draft: { body: written } };
    expect(saves).toMatchObject(written ? [save] : []);
    hasFocus.mockRestore();
  },
);

it('lets nobody change there what was sent in another window and can be taken back', async () => {
  const { DraftFactory, DraftStore, Message } = bed.modules;
  const draft = await DraftFactory.createDraft({ subject: 'Dinner', body: '<div>Hi</div>' });
  const { headerMessageId } = draft;
  const save = (schedule: object) => {
    draft.directlyAttachMetadata('send-later', { isUndoSend: true, ...schedule });
    bed.mail.persist(new Message({ ...draft, id: 'dinner' }));
  };
  save({ expiration: null });
  const session = await DraftStore.sessionForClientId(headerMessageId);
  save({ expiration: Date.now() + 60_000 });
  await eventually(() => expect(DraftStore.isSendingDraft(headerMessageId)).toBe(true));
  expect(session.isDestroyed).toBe(true);
  save({ expiration: null });
  await eventually(() => expect(DraftStore.isSendingDraft(headerMessageId)).toBe(false));
  expect((await DraftStore.sessionForClientId(headerMessageId)).isDestroyed).toBe(false);
});

it('tells the main window when the person pauses there, and has saved everything by then', async () => {
  const { Actions, DraftFactory, DraftStore } = bed.modules;
  const draft = await DraftFactory.createDraft({ subject: 'Tea', body: '<div>Hi</div>' });
  const { headerMessageId } = draft;
  const session = DraftStore._createSession(headerMessageId, draft);
  Object.assign(AppEnv, { getLoadSettings: () => ({ windowKey: 'thread-t' }) });
  const pauses: string[][] = [];
  const stop = Actions.tellOfPause.listen((...pause) => pauses.push(pause));
  vi.useFakeTimers();
  for (let key = 0; key < 10; key++) {
    session.changes.add({ body: `<div>Hi${' Ben'.repeat(key)}</div>` });
    Actions.askForPause(headerMessageId);
    await vi.advanceTimersByTimeAsync(3000);
  }
  expect(pauses).toEqual([]);
  await vi.advanceTimersByTimeAsync(3000);
  // It goes on meanwhile: what has begun to wait for a timer would wait for ever.
  await eventually(() => expect(pauses).toEqual([[headerMessageId, 'thread-t']]));
  vi.useRealTimers();
  expect(session.changes.isDirty()).toBe(false);
  stop();
});

it('makes no second draft of a message that still waits for the service to send it', async () => {
  const { noteSave } = await import('../../../services/replica/local-drafts');
  const { DraftFactory, DraftStore, Message } = bed.modules;
  const draft = await DraftFactory.createDraft({ subject: 'Supper', body: '<div>Hi</div>' });
  const { headerMessageId } = draft;
  const noReplica = { exec: async () => {}, run: async () => {} } as never;
  await noteSave(noReplica, { id: 'save', accountId: 'home', headerMessageId });
  const schedule = { isUndoSend: true, expiration: Date.now() + 60_000 };
  draft.directlyAttachMetadata('send-later', schedule);
  bed.mail.persist(new Message({ ...draft, id: 'supper' }));
  bed.tasks.length = 0;
  await DraftStore.sessionForClientId(headerMessageId);
  expect(DraftStore.isSendingDraft(headerMessageId)).toBe(true);
  expect(bed.tasksOf('SyncbackDraftTask')).toEqual([]);
});
