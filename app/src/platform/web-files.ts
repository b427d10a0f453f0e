import { browserDownload } from './browser-download';
import type { FilesBridge } from './files-bridge';

type FilesOfPage = Pick<FilesBridge, 'exists' | 'pathOf' | 'read' | 'readText' | 'write'>;

/** What the person has given to this page, under the paths that it has got here. */
const given = new Map<string, File>();

/**
 * A page sees no folder, only the files that somebody drops, pastes or chooses. They need no place. What it
 * writes goes where the browser keeps downloads.
 */
export const webFiles: FilesOfPage = {
  exists: async path => given.has(path),
  read: async path => new Uint8Array(await fileAt(path).arrayBuffer()),
  readText: async path => fileAt(path).text(),
  pathOf: async (file, name) => remember(file, `${crypto.randomUUID()}/${name}`),
  write: async (path, content) =>
    browserDownload(path.split('/').pop()!, new Blob([content as BlobPart])),
};

/** Gives the path by which the page can read the file from now on. */
export function remember(file: File, path: string = file.name): string {
  given.set(path, file);
  return path;
}

export function fileAt(path: string): File {
  const file = given.get(path);
  if (file) return file;
  throw Object.assign(new Error(`ENOENT: no such file or directory, '${path}'`), {
    code: 'ENOENT',
  });
}
