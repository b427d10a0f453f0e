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

it('says when a folder could not be deleted', () => {
  const showErrorDialog = vi.fn();
  vi.stubGlobal('AppEnv', { showErrorDialog });
  new DestroyCategoryTask({ path: 'Gel&APY-scht' }).onError();
  expect(showErrorDialog).toHaveBeenCalledWith({
    title: 'Could not delete folder',
    message: 'The mail server was unable to delete "Gelöscht". Please try again in a moment.',
  });
  vi.unstubAllGlobals();
});
