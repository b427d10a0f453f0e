import { expect, it, vi } from 'vitest';
import { Folder } from '../models/folder';
import { ChangeFolderTask } from './change-folder-task';
import { ChangeUnreadTask } from './change-unread-task';
import { ExpungeAllInFolderTask } from './expunge-all-in-folder-task';
import { tellOfRefusal } from './refusal';

it('tells once of a password that nothing gets through with', async () => {
  let close = () => {};
  const showErrorDialog = vi.fn(() => new Promise<void>(resolve => (close = resolve)));
  vi.stubGlobal('AppEnv', { showErrorDialog });
  const refusal = { key: 'login-refused', debuginfo: 'The login was refused' };
  for (let count = 0; count < 50; count++) tellOfRefusal('Not saved', refusal);
  expect(showErrorDialog.mock.calls).toEqual([
    [
      {
        // They are kept, and get there with the new password.
        title: 'Some of your changes have not reached the mail server yet.',
        message: expect.stringContaining('username and password'),
      },
      expect.anything(),
    ],
  ]);
  close();
  await Promise.resolve();
  tellOfRefusal('Not saved', { key: 'refused', debuginfo: 'Quota exceeded' });
  expect(showErrorDialog).toHaveBeenLastCalledWith(
    { title: 'Not saved', message: 'Quota exceeded' },
    expect.anything(),
  );
});

it('says what mail a server does not change, and why', () => {
  const showErrorDialog = vi.fn(() => Promise.resolve());
  vi.stubGlobal('AppEnv', { showErrorDialog });
  const folder = new Folder({ path: 'Trash', role: 'trash' });
  const move = new ChangeFolderTask({ threadIds: ['t'], folder });
  move.onError({ key: 'no-room', debuginfo: 'Quota exceeded' });
  new ExpungeAllInFolderTask({ folder }).onError({ key: 'no-right', debuginfo: '' });
  // Who only reads, or gets mail, has asked for nothing.
  new ChangeUnreadTask({ source: 'Thread Selected' }).onError({ key: 'no-right' });
  new ChangeFolderTask({ source: 'Mail Rules', folder }).onError({ key: 'no-right' });
  // Whoever could not hand over several tasks tells of them together.
  move.onError({ key: 'send-failed' });
  expect(showErrorDialog.mock.calls.map(([message]: unknown[]) => message)).toEqual([
    {
      title: 'Action failed: Moving to Trash',
      message: 'The mailbox is full. Empty the trash to make room.',
    },
    {
      title: 'Action failed: Deleting all messages in Trash',
      message: 'You do not have permission to change this on the mail server.',
    },
  ]);
});
