const ITEMS_PER_STEP = 20;
const LONGEST_STEP = 10;
const REST_AFTER_STEP = 2;

/**
 * Writes much that nobody waits for. The engines of all accounts share one database, and SQLite
 * lets whoever asks at the right moment go first: without small steps and rests between them, a
 * click in another account waits for seconds. `write` makes one transaction and calls `next` in it
 * until that returns undefined.
 */
export async function inSmallSteps<Item>(
  items: readonly Item[],
  write: (next: () => Item | undefined) => void,
): Promise<void> {
  let position = 0;
  while (position < items.length) {
    const end = Math.min(position + ITEMS_PER_STEP, items.length);
    // Counted from the first item: until then the transaction may have waited for another engine.
    let start: number | undefined;
    write(() => {
      start ??= performance.now();
      const isOver = position >= end || performance.now() - start > LONGEST_STEP;
      return isOver ? undefined : items[position++];
    });
    await new Promise(resolve => setTimeout(resolve, REST_AFTER_STEP));
  }
}
