import { ExponentialBackoffScheduler } from './backoff-scheduler';

const FIRST_PAUSE_MS = 500;
const LONGEST_PAUSE_MS = 60_000;

/** For work that fails for reasons that pass, such as a process that the system has ended. Repeats it with growing pauses. */
export async function untilItSucceeds<Result>(
  work: () => PromiseLike<Result>,
  mostTries = Infinity,
): Promise<Result> {
  const pauses = new ExponentialBackoffScheduler({
    baseDelay: FIRST_PAUSE_MS,
    maxDelay: LONGEST_PAUSE_MS,
    jitter: false,
  });
  for (;;) {
    try {
      return await work();
    } catch (error) {
      const pause = pauses.nextDelay();
      if (pauses.numTries() >= mostTries) throw error;
      console.warn(`Failed, and is tried again in ${pause} ms:`, error);
      await new Promise(resolve => setTimeout(resolve, pause));
    }
  }
}
