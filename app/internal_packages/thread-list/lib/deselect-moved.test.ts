import { expect, it, vi } from 'vitest';
import { Folder } from '../../../src/flux/models/folder';
import { Thread } from '../../../src/flux/models/thread';
import { ChangeFolderTask } from '../../../src/flux/tasks/change-folder-task';
import { ChangeStarredTask } from '../../../src/flux/tasks/change-starred-task';
import { deselectMoved } from './deselect-moved';

vi.mock('quenby-exports', () => import('../../../src/flux/tasks/change-folder-task'));

it('takes out of the selection what is archived, and nothing else', () => {
  const selected = ['archived', 'starred', 'left alone'].map(id => new Thread({ id }));
  const [archived, starred] = selected;
  const remove = vi.fn();
  deselectMoved({ items: () => selected, remove }, [
    new ChangeFolderTask({ threads: [archived!], folder: new Folder({ role: 'archive' }) }),
    new ChangeStarredTask({ threads: [starred!], starred: true }),
  ]);
  expect(remove).toHaveBeenCalledWith([archived]);
});
