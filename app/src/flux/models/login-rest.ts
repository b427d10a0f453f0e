const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** After the first, second and each further refusal. Mostly the password was changed elsewhere, and stays wrong. */
export const RESTS = [10 * MINUTE, HOUR, DAY];
const LONGEST_FOR_SOMEBODY = HOUR;
/** As a part of the rest. */
const MOST_SPREAD = 0.5;

/**
 * How long a mail server is left alone that has refused an account's password. It may only have had a bad moment,
 * but each refused login counts, and after some of them servers lock people out. In Unix milliseconds.
 */
export interface LoginRest {
  /** In a row. */
  readonly refusals: number;
  readonly until: number;
  /** The same when somebody waits for the mailbox, or has just started the program. */
  readonly untilAskedFor: number;
}

/** @param earlier what came of the refusal before, when the account was not let in since */
export function restAfterRefusal(earlier: LoginRest | undefined, now = Date.now()): LoginRest {
  const refusals = (earlier?.refusals ?? 0) + 1;
  const rest = RESTS[Math.min(refusals, RESTS.length) - 1]!;
  // All computers with this mailbox were refused in the same moment. Together they would soon be locked out.
  const spread = 1 + Math.random() * MOST_SPREAD;
  return {
    refusals,
    until: now + rest * spread,
    untilAskedFor: now + Math.min(rest, LONGEST_FOR_SOMEBODY) * spread,
  };
}

/** In milliseconds; 0 when the server may be asked again. */
export function restLeft(
  { until, untilAskedFor }: LoginRest,
  isAskedFor: boolean,
  now = Date.now(),
): number {
  const left = (isAskedFor ? untilAskedFor : until) - now;
  // The clock was wrong at that time, and has been set back since.
  if (left > DAY * (1 + MOST_SPREAD)) return 0;
  return Math.max(left, 0);
}
