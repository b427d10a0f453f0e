/*
 * Races a promise against a timer, so that a slow answer yields 'none' while its own work runs on.
 */
import { setTimeout as pause } from 'node:timers/promises';

/** @param patience in milliseconds; without any, for ever */
export async function inTime<T>(
  answer: Promise<T>,
  patience: number | undefined,
): Promise<T | 'none'> {
  if (patience === undefined) return answer;
  const end = new AbortController();
  const limit = pause(patience, 'none' as const, { signal: end.signal });
  limit.catch(() => undefined);
  // An early answer must clear the timer, which would otherwise keep the process alive.
  return Promise.race([answer, limit]).finally(() => end.abort());
}
