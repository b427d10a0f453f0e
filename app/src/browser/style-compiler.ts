/*
 * Turns requested sheets into CSS and keeps the results in memory and on disk. A request goes
 * sheet by sheet through `compileFile`, which looks for a stored entry whose text and imports
 * still match, and runs Less only if there is none. While Less runs, the import reader notes every
 * file it loads, and these notes with their digests are what later decides whether the entry
 * holds. Failures come back as results and are not stored.
 */
import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { basename, dirname, join } from 'node:path';
import { resolveAssetURL } from '../platform/asset-urls';
import type { StyleRequest, StyleResult, StyleResults } from '../platform/style-requests';
import {
  findImport,
  importReader,
  isBelow,
  type StyleFolders,
  type StyleImport,
} from './style-imports';

export interface StyleCompilerOptions {
  readonly resourcePath: string;
  readonly configDirPath: string;
}

/** A compiled sheet, as it is kept on disk. */
interface CacheEntry {
  /**
   * The digest of the sheet's text, not the text itself.
   */
  readonly text: string;
  /**
   * Folders and paths are in the form that `portable` gives, so they must go through `absolute`
   * before use.
   */
  readonly imports: readonly (StyleImport & { readonly digest: string })[];
  readonly css: string;
}

/**
 * An ES module has no `require` of its own. With this one, `less` and `rtlcss` are loaded only
 * when first needed.
 */
const require = createRequire(import.meta.url);

/** Changes when sheets must be compiled anew, although their texts are the same. */
const VERSION = 2;

/** The resource folder in stored paths: what was compiled at build time holds wherever we run. */
const RESOURCES = '~resources';
export const PRECOMPILED = 'less-compile-cache';

/**
 * Compiles the style sheets of the windows: the same sheet gives other CSS with each theme, since
 * the theme's variables are imported into it.
 */
export class StyleCompiler {
  /**
   * Keyed by the path of the cache file, which keeps mirrored and plain CSS of one sheet apart.
   */
  private readonly entries = new Map<string, CacheEntry>();

  constructor(private readonly options: StyleCompilerOptions) {}

  compile({ paths, text, ...how }: StyleRequest): StyleResults {
    // Lives for one request: an import shared by many sheets is hashed once, and the next request
    // sees changed files again.
    const digests = new Map<string, string>();
    return Object.fromEntries(
      paths.map(path => [path, this.compileFile(path, text ?? this.textOf(path), how, digests)]),
    );
  }

  private compileFile(
    path: string,
    text: string | null,
    how: Pick<StyleRequest, 'importPaths' | 'isRTL'>,
    digests: Map<string, string>,
  ): StyleResult | null {
    if (text === null) return null;
    if (path.endsWith('.css')) return { css: withPageAddresses(text) };
    const folders = { importPaths: how.importPaths, allowed: this.allowedFolders };
    // The order of the import paths counts, so each theme in front gets its own entry. The sheet's
    // text is left out: an edited sheet replaces its old entry instead of adding another.
    const key = digestOf(
      JSON.stringify([VERSION, [path, ...how.importPaths].map(each => this.portable(each))]),
    );
    const file = this.fileOf(key, how.isRTL);
    // The entries come lazily, so the disk is not touched when the one in memory is current.
    for (const entry of this.knownEntries(file, how.isRTL)) {
      // Without an entry the first comparison is already false, so `imports` is not reached.
      const isCurrent =
        entry?.text === digestOf(text) &&
        entry.imports.every(one => this.isSame(one, folders, digests));
      if (!isCurrent) continue;
      // An entry from disk or from the build is found in memory next time.
      this.entries.set(file, entry);
      return { css: entry.css };
    }
    try {
      const entry = this.compileText(path, text, folders, how.isRTL);
      this.store(file, entry);
      return { css: entry.css };
    } catch (error) {
      const { message, line } = error as Error & { line?: number };
      return { message, line };
    }
  }

  private compileText(
    path: string,
    text: string,
    folders: StyleFolders,
    isRTL: boolean,
  ): CacheEntry {
    const imports: StyleImport[] = [];
    let css = withPageAddresses(lessToCss(path, text, folders, imports));
    // Done before storing, so a cached entry needs no second mirroring.
    if (isRTL) css = mirrored(css);
    return {
      text: digestOf(text),
      imports: imports.map(({ name, folder, path }) => ({
        name,
        folder: this.portable(folder),
        path: this.portable(path),
        digest: digestOf(readFileSync(path)),
      })),
      css,
    };
  }

  /** Also when another file would now be found first. */
  private isSame(
    { name, folder, path, digest }: CacheEntry['imports'][number],
    folders: StyleFolders,
    digests: Map<string, string>,
  ): boolean {
    // Repeats the search instead of trusting the stored path. A deleted import or one now outside
    // the allowed folders also ends here.
    const found = findImport(name, this.absolute(folder), folders);
    if (!found || found !== this.absolute(path)) return false;
    let current = digests.get(found);
    if (!current) digests.set(found, (current = digestOf(readFileSync(found))));
    return current === digest;
  }

  /** What became of the sheet before: in memory, on disk, and when the program was built. */
  private *knownEntries(file: string, isRTL: boolean): Generator<CacheEntry | null> {
    // From the cheapest source to the dearest; null stands for a source that has nothing.
    yield this.entries.get(file) ?? null;
    yield readEntry(file);
    // The file name is the same in both caches, which works because the key is made from portable
    // paths.
    if (!isRTL) yield readEntry(join(this.options.resourcePath, PRECOMPILED, basename(file)));
  }

  private store(file: string, entry: CacheEntry) {
    // Comes first, so that the entry serves this run even if the disk refuses it.
    this.entries.set(file, entry);
    try {
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(`${file}.new`, JSON.stringify(entry));
      // Renaming puts the finished file in place in one step, so a crash while writing leaves no
      // half entry under the real name.
      renameSync(`${file}.new`, file);
    } catch (error) {
      console.warn(`[styles] ${file} could not be written`, error);
    }
  }

  private fileOf(key: string, isRTL: boolean): string {
    const folder = isRTL ? 'less-rtl' : 'less';
    return join(this.options.configDirPath, 'compile-cache', folder, `${key}.json`);
  }

  /**
   * Null for a sheet outside the allowed folders and for one that cannot be read.
   */
  private textOf(path: string): string | null {
    if (!isBelow(path, this.allowedFolders)) return null;
    try {
      return readFileSync(path, 'utf8');
    } catch {
      return null;
    }
  }

  private get allowedFolders(): string[] {
    const { resourcePath, configDirPath } = this.options;
    // Of the settings folder only the packages are open to sheets, not the settings beside them.
    return [resourcePath, join(configDirPath, 'packages'), join(configDirPath, 'dev', 'packages')];
  }

  /**
   * With resources in `/opt/app`, `/opt/app/static/a.less` becomes `~resources/static/a.less`.
   * Other paths stay as they are.
   */
  private portable(path: string): string {
    const { resourcePath } = this.options;
    return path.startsWith(resourcePath) ? RESOURCES + path.slice(resourcePath.length) : path;
  }

  private absolute(path: string): string {
    return path.startsWith(RESOURCES)
      ? this.options.resourcePath + path.slice(RESOURCES.length)
      : path;
  }
}

/** For languages that run from right to left. */
export function mirrored(css: string): string {
  return require('rtlcss').process(css);
}

/**
 * Throws what Less reports, and fills `imports` as a side effect while it renders.
 */
function lessToCss(path: string, text: string, folders: StyleFolders, imports: StyleImport[]) {
  let failure: unknown;
  let css = '';
  const manager = importReader(folders, imports);
  require('less').render(
    text,
    {
      filename: path,
      syncImport: true,
      disablePluginRule: true,
      plugins: [{ install: (_less: unknown, plugins: any) => plugins.addFileManager(manager) }],
    },
    // Called before `render` returns, since nothing is read later.
    (error: unknown, output?: { css: string }) => {
      failure = error;
      css = output?.css ?? '';
    },
  );
  if (failure) throw failure;
  return css;
}

/** Chromium takes no font from an address of `quenby:`; what packages bring is on the pages' origin too. */
function withPageAddresses(css: string): string {
  return css.replace(/(?<=url\(\s*["']?)\w+:\/\//gi, scheme => resolveAssetURL(scheme));
}

function readEntry(file: string): CacheEntry | null {
  // A missing or broken file counts as no entry, so the sheet is compiled again.
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return null;
  }
}

function digestOf(content: string | Buffer): string {
  return createHash('sha256').update(content).digest('hex');
}
