import { once } from 'node:events';

/** What the work gives, or at once the signal's reason when that is aborted first. */
export async function unlessAborted<T>(work: Promise<T> | T, signal: AbortSignal): Promise<T> {
  // Begun all the same, and nobody waits for its end.
  if (signal.aborted) Promise.resolve(work).catch(() => undefined);
  signal.throwIfAborted();
  const end = new AbortController();
  const aborted = once(signal, 'abort', { signal: end.signal }).then(() => {
    throw signal.reason;
  });
  try {
    return await Promise.race([work, aborted]);
  } finally {
    end.abort();
  }
}
