import type { QueryAnswer } from '../../app/src/platform/host-requests';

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

/**
 * The "foreground" reader answers what the person is waiting for and keeps its statements and pages;
 * the "background" one works off long queries and goes when there are none.
 */
export type Lane = 'foreground' | 'background';

/** The "lasting" reader is a background reader that stays, for windows that search again and again. */
export type ReaderKind = Lane | 'lasting';
