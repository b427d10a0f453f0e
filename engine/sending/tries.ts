import { ConnectionLost } from '../connection/server-connection';
import { errorKeyOf, KeyedError } from '../error-keys';

/** Waiting times in milliseconds after each failure; after the last one it is over. */
const WAITS = {
  /** The server says that it cannot take the message now: it is being looked after, or puts off whom it doesn't know. */
  later: [60_000, 5 * 60_000, 10 * 60_000, 15 * 60_000],
  /** It does not find the recipient's server now. More often than that, somebody has mistyped it and is to hear soon. */
  address: [60_000, 5 * 60_000],
  /** It ends the connection, whatever the message is. It may be out of reach itself behind a gateway. */
  closing: [60_000, 5 * 60_000],
  /** It cannot be reached, although the one for incoming mail can. */
  unreachable: [5000, 30_000, 60_000, 60_000],
} as const;

/** Before each further try on a line that keeps breaking, the last one again and again. */
const WAITS_ON_BAD_LINE = [0, 5000, 10_000, 20_000, 30_000];
/** Hours later it is no longer the line: something in the message makes the servers hang up. */
const MOST_BREAKS = 300;

/** The enhanced status of an answer that speaks of an address. */
const OF_ADDRESS = /^4\d\d[ -]4\.1\./;

/** What answers may not be the mail server, but the sign-in page of a hotel, which takes every port. */
const ANSWERS_OF_OTHERS = new Set([
  'ErrorCertificate',
  'ErrorParse',
  'ErrorStartTLSNotAvailable',
  'ErrorTLSNotAvailable',
]);

/** The server was not asked, and may be a while later. */
export class NotNow extends KeyedError {}

export type Failure = keyof typeof WAITS | 'stranger' | 'final';

export function failureOf(error: unknown): Failure {
  if (error instanceof ConnectionLost) return 'unreachable';
  if (error instanceof NotNow) return 'later';
  const { code, response, responseCode } = error as {
    code?: string;
    response?: string;
    responseCode?: number;
  };
  if (responseCode === 421 || (responseCode === 454 && code === 'EAUTH')) return 'closing';
  if (responseCode && responseCode >= 400 && responseCode < 500) {
    return OF_ADDRESS.test(response ?? '') ? 'address' : 'later';
  }
  const key = errorKeyOf(error, 'smtp');
  if (ANSWERS_OF_OTHERS.has(key)) return 'stranger';
  return key === 'ErrorConnection' ? 'unreachable' : 'final';
}

/** Whether the server may take the message for a recipient whom it has refused now. */
export function isForNowOnly(error: unknown): boolean {
  return ['later', 'address', 'closing'].includes(failureOf(error));
}

/**
 * The server takes the message for so many people at a time, and for the others when it is given once more. Some say
 * that as if they never would.
 */
export function isForNumber(error: unknown): boolean {
  const { response = '', responseCode } = error as { response?: string; responseCode?: number };
  if (responseCode === 452) return /4\.5\.3|too many/i.test(response);
  return (
    (responseCode === 550 || responseCode === 552) && /5\.5\.3|too many recipients/i.test(response)
  );
}

/** Counts failures of one delivery. */
export class Tries {
  private readonly counts = { later: 0, address: 0, closing: 0, unreachable: 0 };
  private breaks = 0;

  /** How long to wait before the next try; undefined when there is no point in one. */
  waitAfter(failure: Failure): number | undefined {
    if (failure === 'final' || failure === 'stranger') return undefined;
    return WAITS[failure][this.counts[failure]++];
  }

  /** The same when it was nobody's fault. */
  waitOnBadLine(): number | undefined {
    const wait = WAITS_ON_BAD_LINE[Math.min(this.breaks++, WAITS_ON_BAD_LINE.length - 1)];
    return this.breaks > MOST_BREAKS ? undefined : wait;
  }
}
