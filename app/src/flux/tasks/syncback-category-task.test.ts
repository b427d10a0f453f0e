import { expect, it, vi } from 'vitest';
import { Folder } from '../models/folder';
import { registerModelClasses } from '../models/model-classes';
import { DestroyCategoryTask } from './destroy-category-task';
import { SyncbackCategoryTask } from './syncback-category-task';

it('shows names as people write them, and sends them as servers do', () => {
  const created = SyncbackCategoryTask.forCreating({ name: 'Gelöscht', accountId: 'a' });
  expect([created.path, created.label()]).toEqual(['Gel&APY-scht', 'Creating Gelöscht']);
  const renamed = SyncbackCategoryTask.forRenaming({
    ...{ path: created.path, newName: 'Übrig', accountId: 'a' },
  });
  expect(renamed).toMatchObject({ existingPath: 'Gel&APY-scht', path: '&ANw-brig' });
  expect(renamed.label()).toBe('Renaming Gelöscht');
});

it('gets the folder that the server has made', () => {
  registerModelClasses();
  const folder = new Folder({ id: 'f', path: 'New' });
  const json = { id: 't', created: folder.toJSON(), __cls: 'SyncbackCategoryTask' };
  expect(new SyncbackCategoryTask(json).created).toEqual(folder);
});

it('says when a folder could not be made, renamed or deleted', () => {
  const showErrorDialog = vi.fn(() => Promise.resolve());
  vi.stubGlobal('AppEnv', { showErrorDialog });
  const error = { key: 'refused', debuginfo: 'Invalid name' };
  const path = 'a/b';
  new SyncbackCategoryTask({ path }).onError(error);
  new SyncbackCategoryTask({ path, existingPath: 'a' }).onError(error);
  new SyncbackCategoryTask({ path, source: 'Category Picker: New Category' }).onError(error);
  expect(showErrorDialog.mock.calls.map(([message]: unknown[]) => message)).toEqual([
    { title: 'Could not create folder.', message: 'Invalid name' },
    { title: 'The folder could not be renamed', message: 'Invalid name' },
  ]);
  new DestroyCategoryTask({ path: 'Gel&APY-scht' }).onError(error);
  expect(showErrorDialog).toHaveBeenLastCalledWith({
    title: 'Could not delete folder',
    message: 'The mail server was unable to delete "Gelöscht". Please try again in a moment.',
  });
  vi.unstubAllGlobals();
});
