import { existsSync, readFileSync } from 'node:fs';
import { resolve, sep } from 'node:path';

export interface StyleFolders {
  /** Searched in this order. */
  readonly importPaths: readonly string[];
  /** Nothing outside of these is read: a sheet could otherwise show any file to its page. */
  readonly allowed: readonly string[];
}

/** What a style sheet named, and the file that it got. */
export interface StyleImport {
  readonly name: string;
  readonly folder: string;
  readonly path: string;
}

/** What the compiler gives for a `@plugin`, which would run in the main process. */
const SCRIPT_TYPE = 'application/javascript';

/**
 * Finds what a sheet imports: beside it, then in the import paths. Only sheets that lie in one of
 * these themselves keep to the paths' order, so that a theme can take the place of any file there.
 */
export function findImport(name: string, folder: string, folders: StyleFolders) {
  const { importPaths, allowed } = folders;
  const isRelative = /^(\.{0,2}\/|\.\.?$)/.test(name);
  const isInPaths = importPaths.some(path => resolve(path) === resolve(folder));
  const places = isInPaths ? [...importPaths, folder] : [folder, ...importPaths];
  return (isRelative ? [folder] : places)
    .map(place => resolve(place, name))
    .flatMap(path => (/\.[a-z]+$/.test(path) ? path : `${path}.less`))
    .find(path => isBelow(path, allowed) && existsSync(path));
}

export function isBelow(path: string, folders: readonly string[]): boolean {
  return folders.some(folder => resolve(path).startsWith(resolve(folder) + sep));
}

/** Reads the files that one sheet imports, and notes them in `imports`. */
export function importReader(folders: StyleFolders, imports: StyleImport[]) {
  const load = (name: string, folder: string, context: { rawBuffer?: boolean; mime?: string }) => {
    if (context.mime === SCRIPT_TYPE) return failure('Style sheets cannot bring scripts');
    const path = findImport(name, folder, folders);
    if (!path) return failure(`'${name}' wasn't found`);
    imports.push({ name, folder, path });
    return { filename: path, contents: readFileSync(path, context.rawBuffer ? null : 'utf8') };
  };
  return {
    supports: () => true,
    supportsSync: () => true,
    loadFile: load,
    loadFileSync: load,
    getPath: (path: string) => path.slice(0, path.lastIndexOf('/') + 1),
    join: (folder: string, path: string) => folder + path,
    pathDiff: () => '',
    isPathAbsolute: (path: string) => /^([a-z-]+:|\/|#)/i.test(path),
    alwaysMakePathsAbsolute: () => false,
  };
}

function failure(message: string) {
  return { type: 'File', message };
}
