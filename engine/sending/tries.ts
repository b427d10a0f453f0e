import { ConnectionLost } from '../connection/server-connection';
import { errorKeyOf } from '../error-keys';

/** Waiting times in milliseconds after each failure; after the last one it is over. */
const WAITS = {
  /** The server says that it cannot take the message now. */
  later: [60_000, 5 * 60_000],
  /** It cannot be reached, although the one for incoming mail can. */
  unreachable: [60_000, 60_000],
} as const;

export type Failure = keyof typeof WAITS | 'final';

export function failureOf(error: unknown): Failure {
  if (error instanceof ConnectionLost) return 'unreachable';
  const { responseCode } = error as { responseCode?: number };
  if (responseCode && responseCode >= 400 && responseCode < 500) return 'later';
  return errorKeyOf(error, 'smtp') === 'ErrorConnection' ? 'unreachable' : 'final';
}

/** Counts failures of one delivery. */
export class Tries {
  private readonly counts = { later: 0, unreachable: 0 };

  /** How long to wait before the next try; undefined when there is no point in one. */
  waitAfter(failure: Failure): number | undefined {
    return failure === 'final' ? undefined : WAITS[failure][this.counts[failure]++];
  }
}
