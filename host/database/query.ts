/** What a reader process is asked, one after the other. */
export interface Query {
  readonly sql: string;
  readonly values: readonly unknown[];
}

/** What a reader process answers, in the order of the questions. */
export type ReaderMessage =
  | { readonly form: 'ready' }
  | { readonly form: 'answer'; readonly answer: QueryAnswer }
  | { readonly form: 'failure'; readonly message: string };

export interface QueryAnswer {
  /** Rows of a text that begins with "SELECT"; of any other what the statement did. */
  readonly result: readonly unknown[] | StatementRun;
  readonly milliseconds: number;
  /** How SQLite went about it, when that took conspicuously long. */
  readonly plan?: string;
}

export interface StatementRun {
  readonly changes: number;
  readonly lastInsertRowid: number | bigint;
}

/**
 * The "foreground" reader answers what the person is waiting for and keeps its statements and pages;
 * the "background" one works off long queries and goes when there are none.
 */
export type Lane = 'foreground' | 'background';
