import { readdir, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { File } from '../../app/src/flux/models/file';
import { notFound } from '../http/refusal';

/**
 * Where the engine keeps a file of a message. Neither part of the address can name anything outside of
 * the file's own folder.
 */
export function storedFilePath(mailFolder: string, id: string, name: string): string {
  if (!/^[A-Za-z0-9-]{5,100}$/.test(id)) throw notFound();
  const folder = id.toLowerCase();
  const safeName = new File({ filename: name }).safeDisplayName();
  const places = [folder.slice(0, 2), folder.slice(2, 4), folder, safeName];
  return join(mailFolder, 'files', ...places);
}

/** The path of the file if it is there, also when the engine calls it otherwise. */
export async function findStoredFile(path: string): Promise<string | undefined> {
  if ((await stat(path).catch(() => undefined))?.isFile()) return path;
  const names = await readdir(dirname(path)).catch(() => []);
  const whole = names.filter(name => !name.includes('.unfinished'));
  return whole.length === 1 ? join(dirname(path), whole[0]!) : undefined;
}
