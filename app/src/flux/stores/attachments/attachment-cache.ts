import { askHost } from '../../../platform/host-requests';
import type { File } from '../../models/file';
import { folderOf } from './file-paths';

/**
 * The folder in which the sync engines put what they have fetched, and from which they take what is
 * to be sent.
 */

function cacheFolder(): string {
  return `${AppEnv.getConfigDirPath()}/files`;
}

export function makeCacheFolder(): Promise<void> {
  return askHost('files:make-folder', cacheFolder());
}

export function cachePathOf(file: File): string | null {
  const id = file.id.toLowerCase();
  const folders = [id.slice(0, 2), id.slice(2, 4), id];
  // An id that a stranger has made up must not lead to other files.
  if (folders.some(name => !name || name === '..' || /[\\/]/.test(name))) return null;
  return [cacheFolder(), ...folders, file.safeDisplayName()].join('/');
}

/** Whether the path leads to what we have put there. */
export function isInCache(path: string): boolean {
  return path.startsWith(`${cacheFolder()}/`) && !path.split(/[\\/]/).includes('..');
}

/** Where the file really is: it may have been stored under another name. */
export async function findInCache(file: File): Promise<string> {
  const path = cachePathOf(file);
  if (!path) throw new Error('The file has no place in the cache.');
  if (await askHost('files:exists', path)) return path;
  const folder = folderOf(path);
  // Hidden ones are the system's own. What the sync engine still writes is called so.
  const isOther = (name: string) => !name.startsWith('.') && !name.includes('.unfinished');
  const names = (await askHost('files:list', folder)).filter(isOther);
  return names.length === 1 ? `${folder}/${names[0]}` : path;
}

export async function addToCache(file: File, source: string): Promise<void> {
  const target = cachePathOf(file)!;
  try {
    await askHost('files:read', source, { lastBytes: 0 });
  } catch (error) {
    throw new Error(`Could not read file at path: ${source}`, { cause: error });
  }
  try {
    await askHost('files:make-folder', folderOf(target));
    // Nobody else may have it any more, such as a pasted picture, when its draft is found again after a power cut.
    await askHost('files:copy', source, target, { flush: true });
  } catch (error) {
    const name = file.safeDisplayName();
    throw new Error(`Could not write ${name} to files directory.`, { cause: error });
  }
}

export async function removeFromCache(file: File): Promise<void> {
  const path = cachePathOf(file);
  if (!path) return;
  await askHost('files:remove', path);
  const picture = `${path}.png`;
  if (await askHost('files:exists', picture)) await askHost('files:remove', picture);
  await askHost('files:remove', folderOf(path));
}
