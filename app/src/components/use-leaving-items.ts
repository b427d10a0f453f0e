import { useEffect, useRef, useState } from 'react';

interface Keyed {
  readonly key: string;
}

export type Leaving<Item> = Item & { readonly isLeaving: boolean };

/** The items, and behind them for a moment those that have gone, so that their exit can be seen. */
export function useLeavingItems<Item extends Keyed>(
  items: readonly Item[],
  milliseconds: number,
): readonly Leaving<Item>[] {
  // Items are told apart by key alone: callers make new ones at every render.
  const [shownKeys, setShownKeys] = useState(() => keysOf(items));
  const lastSeen = useRef(new Map<string, Item>());
  const keys = keysOf(items);
  const gone = shownKeys.flatMap(key => {
    const item = keys.includes(key) ? undefined : lastSeen.current.get(key);
    return item ? [item] : [];
  });

  useEffect(() => {
    lastSeen.current = new Map([...gone, ...items].map(item => [item.key, item]));
  });

  const isLeaving = gone.length > 0;
  const change = keys.join('\n');
  useEffect(() => {
    if (!isLeaving) return setShownKeys(shown => (shown.join('\n') === change ? shown : keys));
    const timer = setTimeout(() => setShownKeys(keys), milliseconds);
    return () => clearTimeout(timer);
  }, [change, isLeaving, milliseconds]);

  return [
    ...items.map(item => ({ ...item, isLeaving: false })),
    ...gone.map(item => ({ ...item, isLeaving: true })),
  ];
}

const keysOf = (items: readonly Keyed[]) => items.map(({ key }) => key);
