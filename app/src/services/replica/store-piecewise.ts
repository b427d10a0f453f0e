import type { Delta } from '../../flux/models/engine-protocol';

const SHOWN_OF_FAULTY = 300;

/**
 * Stores lines that could not be stored together. Whichever objects are to blame are left out, with a word
 * in the log: nobody shall miss the others because of them.
 *
 * @returns the number of objects that were left out
 */
export async function storePiecewise(
  lines: readonly Delta[],
  store: (lines: readonly Delta[]) => Promise<void>,
): Promise<number> {
  let leftOut = 0;
  for (const half of halvesOf(lines)) {
    try {
      await store(half);
    } catch (error) {
      if (!isSingle(half)) {
        leftOut += await storePiecewise(half, store);
        continue;
      }
      const shown = JSON.stringify(half[0]).slice(0, SHOWN_OF_FAULTY);
      console.error('[mail] skipping an object that cannot be stored', error, shown);
      leftOut += 1;
    }
  }
  return leftOut;
}

const isSingle = ([first, ...others]: readonly Delta[]) =>
  others.length === 0 && first!.modelJSONs.length <= 1;

/** A single line is parted between its objects. */
function halvesOf(lines: readonly Delta[]): readonly (readonly Delta[])[] {
  const [line] = lines;
  if (!line || isSingle(lines)) return [lines];
  if (lines.length > 1) return inHalves(lines);
  return inHalves(line.modelJSONs).map(modelJSONs => [{ ...line, modelJSONs }]);
}

function inHalves<Item>(items: readonly Item[]): readonly (readonly Item[])[] {
  const middle = Math.ceil(items.length / 2);
  return [items.slice(0, middle), items.slice(middle)];
}
