import { isBusy } from './sqlite-file';

const ITEMS_PER_STEP = 400;
/** In milliseconds. Shorter ones write the same pages of the file again and again. */
const LONGEST_STEP = 30;
/** Whoever waits for the file looks again each millisecond. */
const REST_AFTER_STEP = 1;
/** When another engine is writing. Random, or two of them would go on meeting each other. */
const LONGEST_WAIT = 12;

/** When the next step may begin, whichever work it belongs to. */
let restEnd = -Infinity;
let mayGoOn = (): Promise<void> => Promise.resolve();

/** From now on each step waits for this as well. */
export function holdSteps(until: () => Promise<void>): void {
  mayGoOn = until;
}

/**
 * Writes much that nobody waits for. The engines of all accounts share one database, and a click in
 * another account must not wait for this: so it comes in small steps with rests between them, and
 * steps back when somebody else is writing. `write` makes one transaction and calls `next` in it until
 * that returns undefined.
 */
export async function inSmallSteps<Item>(
  items: readonly Item[],
  write: (next: () => Item | undefined) => void,
): Promise<void> {
  let position = 0;
  while (position < items.length) {
    const left = restEnd - performance.now();
    if (left > 0) await new Promise(resolve => setTimeout(resolve, left));
    await mayGoOn();
    const first = position;
    const end = Math.min(position + ITEMS_PER_STEP, items.length);
    let rest = REST_AFTER_STEP;
    // Counted from the first item: until then the transaction may have waited for another engine.
    let start: number | undefined;
    try {
      write(() => {
        start ??= performance.now();
        const isOver = position >= end || performance.now() - start > LONGEST_STEP;
        return isOver ? undefined : items[position++];
      });
    } catch (error) {
      if (!isBusy(error) || position > first) throw error;
      rest += Math.random() * LONGEST_WAIT;
    }
    restEnd = performance.now() + rest;
  }
}
