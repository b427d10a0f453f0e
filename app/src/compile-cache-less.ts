import { isEqual } from './flux/models/utils/equality';
import { isRTL } from './intl';
import { appBoot } from './platform/app-boot';
import { callApplication } from './platform/application-requests';
import type { StyleResult, StyleResults } from './platform/style-requests';
import { coreImportPaths } from './themes/core-stylesheets';

export interface LessCompileCacheOptions {
  readonly configDirPath: string;
  readonly resourcePath: string;
  /** Searched before the client's own folders. */
  readonly importPaths?: readonly string[];
}

/** A sheet that cannot be compiled; `line` when its text is to blame. */
export class StyleSheetError extends Error {
  constructor(
    message: string,
    readonly line?: number,
  ) {
    super(message);
  }
}

/**
 * Style sheets as CSS. The main process compiles them, keeps them on disk, and sends those that a
 * window begins with along with the page.
 */
export class LessCompileCache {
  private readonly corePaths: readonly string[];
  private importPaths: readonly string[] = [];
  private results: StyleResults = {};

  constructor({ resourcePath, importPaths }: LessCompileCacheOptions) {
    this.corePaths = coreImportPaths(resourcePath);
    this.setImportPaths(importPaths);
  }

  setImportPaths(importPaths: readonly string[] = []): void {
    const all = [...importPaths, ...this.corePaths];
    if (isEqual(all, this.importPaths)) return;
    this.importPaths = all;
    const { styles } = appBoot();
    const isReady = styles.isRTL === isRTL && isEqual(styles.importPaths, all);
    this.results = isReady ? styles.results : {};
  }

  /** Compiles the text as if it were the file's. */
  cssForFile(path: string, text: string): string {
    return cssOf(path, this.compile([path], text)[path]);
  }

  read(path: string): string {
    this.prepare([path]);
    return cssOf(path, this.results[path]);
  }

  /** Whether there is such a file. */
  has(path: string): boolean {
    this.prepare([path]);
    return this.results[path] !== null;
  }

  /** Asks for several sheets at once, since the page stands still for each question. */
  prepare(paths: readonly string[]): void {
    const unknown = paths.filter(path => !(path in this.results));
    if (unknown.length > 0) this.results = { ...this.results, ...this.compile(unknown) };
  }

  /** The files may have changed. */
  forget(): void {
    this.results = {};
  }

  private compile(paths: readonly string[], text?: string): StyleResults {
    const { importPaths } = this;
    return callApplication('styles:compile', { paths, importPaths, isRTL, text });
  }
}

function cssOf(path: string, result: StyleResult | null | undefined): string {
  if (!result) throw new StyleSheetError(`There is no file ${path}`);
  if ('css' in result) return result.css;
  throw new StyleSheetError(result.message, result.line);
}
