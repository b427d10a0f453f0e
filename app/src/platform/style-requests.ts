/** Which style sheets a page wants as CSS, and where their imports are looked for. */
export interface StyleRequest {
  readonly paths: readonly string[];
  /** Folders, the first of which has the last word. */
  readonly importPaths: readonly string[];
  /** Mirrored, for an interface that runs from right to left. */
  readonly isRTL: boolean;
  /** Taken instead of the files' own text. */
  readonly text?: string;
}

/** The CSS, or why there is none. */
export type StyleResult =
  { readonly css: string } | { readonly message: string; readonly line?: number };

/** By path; null for a file that does not exist. */
export type StyleResults = Readonly<Record<string, StyleResult | null>>;

/** What a window begins with, compiled for the theme that it will show. */
export interface BootStyles extends Pick<StyleRequest, 'importPaths' | 'isRTL'> {
  readonly results: StyleResults;
}
