import { readFile, stat } from 'node:fs/promises';
import { extname, join, resolve, sep } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { FileHandler } from './contract';

/** Files of any other kind are served without a type, and Chromium looks into them. */
const CONTENT_TYPES: Readonly<Record<string, string>> = {
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
  '.ttf': 'font/ttf',
  '.otf': 'font/otf',
  '.css': 'text/css',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.html': 'text/html',
  '.txt': 'text/plain',
  '.ogg': 'audio/ogg',
};

export function contentTypeOf(path: string): string {
  return CONTENT_TYPES[extname(path).toLowerCase()] ?? '';
}

/**
 * Serves what lies in the folders, and nothing outside them. Of two files with the same path the
 * one in the earlier folder counts.
 */
export function folderFiles(folders: readonly string[]): FileHandler {
  return async path => {
    for (const folder of folders) {
      const file = resolve(join(folder, path));
      if (isWithin(folder, path) && (await isFile(file))) {
        return { contentType: contentTypeOf(file), body: { file } };
      }
    }
    return null;
  };
}

/**
 * Fetched as soon as the window page is there. If only the page itself named them, they would wait until
 * our own script has heard from the main process.
 */
const FIRST_FILES_OF_WINDOW = [
  '</client.js>; rel=preload; as=script',
  '</boot.js>; rel=preload; as=script',
  '</fonts/inter.css>; rel=preload; as=style',
  '</fonts/files/inter-latin-wght-normal.woff2>; rel=preload; as=font; crossorigin',
];

/** The files of the pages themselves: the address without a path is the window page. */
export function pageFiles(staticFolder: string): FileHandler {
  const files = folderFiles([staticFolder]);
  return async path => {
    if (path) return files(path);
    const page = await readFile(join(staticFolder, 'index.html'), 'utf8');
    return { contentType: 'text/html', body: page, links: FIRST_FILES_OF_WINDOW };
  };
}

/** For a picture that is still on its way when its message shows: on a slow line, behind several others. In milliseconds. */
const LONGEST_WAIT = 600_000;
/** Between two looks. Whoever has waited for long won't notice whether it is a little longer. */
const SHORTEST_PAUSE = 200;
const LONGEST_PAUSE = 2000;
/** What was asked for last is in view. Nobody tells when a message is closed. */
const MOST_WAITING = 200;

/**
 * Pictures among the attachments, whose file names come from strangers and are percent-encoded. Never drawings: one of
 * 2 kB can take all memory of the computer, and the window with it.
 */
export function attachmentFiles(filesFolder: string): FileHandler {
  const files = folderFiles([filesFolder]);
  const waiting = new Set<symbol>();
  return async path => {
    const name = decoded(path);
    if (name === null || !isWithin(filesFolder, name)) return null;
    if (contentTypeOf(name) === 'image/svg+xml') return null;
    let file = await files(name);
    if (file) return file;
    const place = Symbol(name);
    waiting.add(place);
    const [first] = waiting;
    if (waiting.size > MOST_WAITING) waiting.delete(first!);
    for (let waited = 0; !file && waited < LONGEST_WAIT && waiting.has(place);) {
      const next = Math.min(SHORTEST_PAUSE + waited / 10, LONGEST_PAUSE);
      await pause(next, undefined, { ref: false });
      waited += next;
      file = await files(name);
    }
    waiting.delete(place);
    return file;
  };
}

/** Without its percent signs; null when it cannot have been an address of ours. */
export function decoded(path: string): string | null {
  try {
    return decodeURIComponent(path);
  } catch {
    return null;
  }
}

function isWithin(folder: string, path: string): boolean {
  const root = resolve(folder);
  return resolve(join(root, path)).startsWith(root + sep);
}

async function isFile(path: string): Promise<boolean> {
  try {
    return (await stat(path)).isFile();
  } catch {
    return false; // no such file, or no possible name for one
  }
}
