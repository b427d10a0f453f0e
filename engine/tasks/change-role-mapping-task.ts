import { KeyedError } from '../error-keys';
import { chooseRole } from '../folders/chosen-roles';
import { findNamedFolder } from '../folders/named-folder';
import type { FolderRole, TaskJSON } from '../model-json';
import type { TaskWork } from './task-work';

interface ChangeRoleMappingTask extends TaskJSON {
  readonly path: string;
  readonly role: FolderRole;
}

/** Makes a folder the one for sent mail, for the trash and so on. No server knows of that. */
export const changeRoleMappingTask: TaskWork<ChangeRoleMappingTask, null> = {
  lane: 'folders',

  prepare({ path, role }, engine) {
    const folder = findNamedFolder(engine, { id: engine.ids.folder(path), path });
    // A folder has one role, and new mail would have nowhere to be shown.
    if (folder.role === 'inbox' && role !== 'inbox') {
      throw new KeyedError('refused', 'The inbox has to stay the inbox.');
    }
    return null;
  },

  changeLocally(change, { path, role }, _notes, engine) {
    const { folders, ids, state } = engine;
    const former = folders.withRole(role);
    const chosen = findNamedFolder(engine, { id: ids.folder(path), path });
    chooseRole(state, role, chosen.path);
    if (former && former.id !== chosen.id) folders.save(change, { ...former, role: '' });
    folders.save(change, { ...chosen, role });
  },

  /** There is nothing to tell the server, but mail carries copies of its folders. */
  changeServer: (_task, _notes, engine) => engine.refreshCopies(),

  beforeReset: ({ path, role }, _notes, { state }) => chooseRole(state, role, path),
};
