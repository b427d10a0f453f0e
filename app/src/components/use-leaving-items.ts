import { useEffect, useState } from 'react';

interface Keyed {
  readonly key: string;
}

export type Leaving<Item> = Item & { readonly isLeaving: boolean };

/** The items, and behind them for a moment those that have gone, so that their exit can be seen. */
export function useLeavingItems<Item extends Keyed>(
  items: readonly Item[],
  milliseconds: number,
): readonly Leaving<Item>[] {
  const [shown, setShown] = useState(items);
  const isThere = ({ key }: Item) => items.some(item => item.key === key);
  const gone = shown.filter(item => !isThere(item));
  const hasChanged = shown.length !== items.length || !shown.every((item, i) => item === items[i]);

  useEffect(() => {
    if (!hasChanged) return undefined;
    if (gone.length === 0) return setShown(items);
    const timer = setTimeout(() => setShown(items), milliseconds);
    return () => clearTimeout(timer);
  });
  return [
    ...items.map(item => ({ ...item, isLeaving: false })),
    ...gone.map(item => ({ ...item, isLeaving: true })),
  ];
}
