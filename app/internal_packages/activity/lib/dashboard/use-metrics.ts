/*
 * Counts the messages of a timespan in an effect and gives the figures to the view. The messages
 * arrive in batches, are added one by one, and the finished result is stored with the accounts and
 * the timespan it belongs to. A change of either stops the old count and starts a new one.
 */
import { useEffect, useState } from 'react';
import { messagesBetween } from './messages-between';
import { MessageCounts, noMetrics, type Metrics } from './metrics';
import type { Timespan } from './timespans';

interface Result {
  readonly accountIds: readonly string[];
  readonly timespan: Timespan;
  readonly metrics: Metrics;
  readonly problem?: string;
}

/** The view is drawn first. */
const BEFORE_START_MS = 10;
/** The cover would only flicker if it went sooner. */
const LEAST_LOADING_MS = 2000;

/** The figures of a timespan; zeros until they are there. */
export function useMetrics(accountIds: readonly string[], timespan: Timespan) {
  const [result, setResult] = useState<Result | null>(null);
  useEffect(() => {
    const stop = new AbortController();
    const work = async () => {
      await pause(BEFORE_START_MS);
      // The two run side by side: a count of half a second is held back until two seconds are
      // over, one of three seconds is not delayed further.
      const [counted] = await Promise.all([
        countedMetrics(accountIds, timespan, stop.signal),
        pause(LEAST_LOADING_MS),
      ]);
      if (!stop.signal.aborted) setResult({ accountIds, timespan, ...counted });
    };
    void work();
    return () => stop.abort();
  }, [accountIds, timespan]);

  // Compared by identity, so old figures vanish in the very draw that brings a new timespan,
  // before the effect has run.
  const isCurrent = result?.accountIds === accountIds && result.timespan === timespan;
  return isCurrent
    ? { loading: false, ...result }
    : { loading: true, metrics: noMetrics(timespan.days), problem: undefined };
}

async function countedMetrics(
  accountIds: readonly string[],
  timespan: Timespan,
  signal: AbortSignal,
): Promise<Pick<Result, 'metrics' | 'problem'>> {
  const counts = new MessageCounts(timespan);
  try {
    for await (const messages of messagesBetween({ accountIds, ...timespan }, signal)) {
      for (const message of messages) counts.add(message);
    }
    return { metrics: counts.metrics() };
  } catch (error) {
    // Numbers counted so far are dropped in favour of zeros and a message. As nothing is thrown
    // on, the caller needs no handler.
    AppEnv.reportError(new Error('The activity could not be counted', { cause: error }));
    return { metrics: noMetrics(timespan.days), problem: (error as Error).message };
  }
}

const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds));
