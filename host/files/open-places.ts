import { isAbsolute, resolve, sep } from 'node:path';

export type Access = 'read' | 'write';

export interface PlacesOptions {
  readonly configDirPath: string;
  readonly resourcePath: string;
  readonly temporaryPath: string;
}

/** Written by the main process and the engines alone; `browser` is Chromium's own profile. */
const WRITTEN_BY_OTHERS = /^(config\.json|larchfield\.db.*|instance\..*|browser)$/;
const CLOSED = 'browser';

/**
 * Which files a page may name. Paths are compared as they are written: where a person has put a link
 * in the place of a folder, to a larger disk for example, it is the folder.
 */
export class OpenPlaces {
  /** What the person chose, dropped here or named at the start. */
  private readonly chosen = new Set<string>();

  constructor(private readonly options: PlacesOptions) {}

  allow(path: string) {
    this.chosen.add(resolve(path));
  }

  /** The path in its plain form. Throws like the system does when it refuses a file. */
  check(path: unknown, access: Access): string {
    if (typeof path === 'string' && isAbsolute(path) && !path.includes('\0')) {
      const plain = resolve(path);
      if (this.isOpen(plain, access)) return plain;
    }
    throw Object.assign(new Error(`EACCES: permission denied, ${access} '${path}'`), {
      code: 'EACCES',
      path,
    });
  }

  private isOpen(path: string, access: Access): boolean {
    const { configDirPath, resourcePath, temporaryPath } = this.options;
    const inConfig = pathBelow(configDirPath, path);
    if (inConfig !== null) {
      const [first] = inConfig.split(sep);
      if (access === 'read') return first !== CLOSED;
      return first !== '' && !WRITTEN_BY_OTHERS.test(first!);
    }
    if (access === 'read' && pathBelow(resourcePath, path) !== null) return true;
    if (pathBelow(temporaryPath, path) !== null) return true;
    return [...this.chosen].some(
      place => pathBelow(place, path) !== null || isWithEnding(place, path),
    );
  }
}

/** What follows after the folder: empty for the folder itself, null for what lies elsewhere. */
function pathBelow(folder: string, path: string): string | null {
  const place = resolve(folder);
  if (path === place) return '';
  const start = place.endsWith(sep) ? place : place + sep;
  return path.startsWith(start) ? path.slice(start.length) : null;
}

/** Saving adds the usual ending to a chosen name that has none. */
function isWithEnding(chosen: string, path: string): boolean {
  return path.startsWith(`${chosen}.`) && /^\.\w+$/.test(path.slice(chosen.length));
}
