import { readdir, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { FolderEntry, FolderView } from './dialog-channels';

/** What lies in a folder, as far as it can be reached. */
export async function viewFolder(path: string): Promise<FolderView> {
  const folder = resolve(path);
  const names = await readdir(folder);
  const entries = await Promise.all(names.map(name => entryOf(folder, name)));
  return { path: folder, entries: entries.filter(entry => entry !== null) };
}

async function entryOf(folder: string, name: string): Promise<FolderEntry | null> {
  try {
    const facts = await stat(join(folder, name));
    const isFolder = facts.isDirectory();
    return { name, isFolder, size: facts.size, modifiedAt: facts.mtimeMs };
  } catch {
    return null; // a link that leads nowhere, or just deleted
  }
}
