/**
 * Which tokens of a field are selected, by their keys. The last one is where the selection was changed
 * last, and goes on from.
 */
export type TokenSelection = readonly string[];

export function toggled(selection: TokenSelection, key: string): TokenSelection {
  return selection.includes(key) ? without(selection, key) : [...selection, key];
}

/** From where the selection was changed last up to a token. */
export function extendedTo(
  selection: TokenSelection,
  keys: readonly string[],
  key: string,
): TokenSelection {
  const target = keys.indexOf(key);
  let index = keys.indexOf(selection.at(-1)!);
  if (target === -1) return selection;
  const step = Math.sign(target - index);
  let extended = selection;
  while (index !== target) {
    index += step;
    extended = withLast(extended, keys[index]!);
  }
  return extended;
}

/** By one token to the left (-1) or to the right (1). */
export function moved(
  selection: TokenSelection,
  keys: readonly string[],
  { step, extend }: { readonly step: 1 | -1; readonly extend: boolean },
): TokenSelection {
  const head = selection.at(-1);
  if (head === undefined) return step === -1 && keys.length > 0 ? keys.slice(-1) : [];
  const neighbour = keys[keys.indexOf(head) + step];
  if (!extend) return neighbour === undefined ? [] : [neighbour];
  if (neighbour === undefined) return selection;
  const isWayBack = neighbour === selection.at(-2);
  return isWayBack ? selection.slice(0, -1) : withLast(selection, neighbour);
}

export function withLast(selection: TokenSelection, key: string): TokenSelection {
  return [...without(selection, key), key];
}

function without(selection: TokenSelection, key: string): TokenSelection {
  return selection.filter(other => other !== key);
}
