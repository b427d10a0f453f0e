import { rmSync } from 'node:fs';
import { mkdir, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Readable } from 'node:stream';
import { File } from '../../app/src/flux/models/file';
import type { FileJSON } from '../model-json';
import { writeWholeFile } from '../whole-file';

/** Where the client looks for a file of a message. */
export function cachedFilePath(configDir: string, file: FileJSON): string {
  const { id } = file;
  const name = new File({ ...file }).safeDisplayName();
  return join(configDir, 'files', id.slice(0, 2), id.slice(2, 4), id, name);
}

/** The folder that belongs to a file alone. */
export function cachedFileFolder(configDir: string, file: FileJSON): string {
  return dirname(cachedFilePath(configDir, file));
}

/**
 * For the files of a draft that another device has saved. They are named by their places in it, as those of its former
 * version were: the old offer would leave in place of the corrected one.
 */
export function forgetCachedFiles(configDir: string, files: readonly FileJSON[]): void {
  for (const file of files) rmSync(cachedFilePath(configDir, file), { force: true });
}

/** An empty one may be all that a power cut has left of it. */
export async function isCached(configDir: string, file: FileJSON): Promise<boolean> {
  const facts = await stat(cachedFilePath(configDir, file)).catch(() => undefined);
  return facts !== undefined && (facts.size > 0 || file.size === 0);
}

export async function saveCachedFile(
  configDir: string,
  file: FileJSON,
  content: Buffer | Readable,
): Promise<void> {
  const path = cachedFilePath(configDir, file);
  await mkdir(dirname(path), { recursive: true });
  await writeWholeFile(path, content);
}
