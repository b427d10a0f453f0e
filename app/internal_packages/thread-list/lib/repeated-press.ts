import type { Thread } from 'quenby-exports';

const DOUBLE_CLICK_MS = 300;

interface Press {
  /** When the person has pressed: the page may be busy with the first press when the second one comes. */
  readonly timeStamp: number;
}

/** Of all buttons together: the second press of a double click already meets another one. */
let last = { timeStamp: -Infinity, threadIds: '' };

/**
 * Whether a press only belongs to the one before, as many people press every button twice. The first one has
 * taken its conversations away, and this one would take the next, which nobody has read.
 */
export function isRepeatedPress({ timeStamp }: Press, threads: readonly Thread[]): boolean {
  const threadIds = threads.map(({ id }) => id).join();
  const isRepeated = timeStamp - last.timeStamp < DOUBLE_CLICK_MS && threadIds !== last.threadIds;
  last = { timeStamp, threadIds: isRepeated ? last.threadIds : threadIds };
  return isRepeated;
}
