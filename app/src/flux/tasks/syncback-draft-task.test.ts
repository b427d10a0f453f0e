import { afterEach, expect, it, vi } from 'vitest';
import { Message } from '../models/message';
import { SyncbackDraftTask } from './syncback-draft-task';

afterEach(() => vi.unstubAllGlobals());

it('belongs to the draft, also in the main window', () => {
  const draft = new Message({ id: 'm', accountId: 'a', headerMessageId: 'h', body: 'Hello' });
  const task = new SyncbackDraftTask({ draft, accountId: 'former' });
  const there = new SyncbackDraftTask(JSON.parse(JSON.stringify(task)));
  for (const one of [task, there]) {
    expect(one).toMatchObject({ accountId: 'a', headerMessageId: 'h', draft: { body: 'Hello' } });
  }
  expect(there.draft).toBeInstanceOf(Message);
});

it('says when there is no folder for drafts, and nothing else', () => {
  const showErrorDialog = vi.fn();
  vi.stubGlobal('AppEnv', { showErrorDialog });
  for (const key of ['other', 'no-drafts-folder']) new SyncbackDraftTask().onError({ key });
  expect(showErrorDialog).toHaveBeenCalledOnce();
  expect(showErrorDialog.mock.calls[0]).toMatchObject([{ title: 'Drafts folder not found' }]);
});
