/** Shorter ones would cost more: between two of them the window draws all that has changed. */
const SLICE_MS = 50;

const waiting = new Set<() => void>();
let next: ReturnType<typeof setTimeout> | undefined;

/**
 * Does the work soon, one after the other, so that the window goes on while hundreds wait.
 *
 * @param work when it waits already, it keeps its turn and is done once
 */
export function takeTurn(work: () => void): void {
  waiting.add(work);
  next ??= setTimeout(workOn);
}

export function leaveTurn(work: () => void): void {
  waiting.delete(work);
}

function workOn(): void {
  const end = performance.now() + SLICE_MS;
  try {
    for (const work of waiting) {
      waiting.delete(work);
      work();
      if (performance.now() > end) break;
    }
  } finally {
    next = waiting.size > 0 ? setTimeout(workOn) : undefined;
  }
}
