import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import type { FolderJSON, FolderReference } from '../model-json';

/** The folder that a task names, also when it has got another name since. */
export function findNamedFolder(
  { folders }: Pick<Engine, 'folders'>,
  { id, path }: Pick<FolderReference, 'id' | 'path'>,
): FolderJSON {
  const folder = folders.current(id) ?? folders.all().find(other => other.path === path);
  if (!folder) throw new KeyedError('ErrorNonExistantFolder', 'ErrorNonExistantFolder');
  return folder;
}

/** With the database its folders are gone too, until the server has been asked. */
export async function knowFolders({ folders, findMoved }: Engine): Promise<void> {
  if (folders.all().length === 0) await findMoved();
}
