import { useEffect, useState } from 'react';
import { ThreadListStore } from './thread-list-store';

/** How many rows of the thread list are selected. */
export function useSelectionCount(): number {
  const [count, setCount] = useState(0);
  useEffect(() => {
    const selection = ThreadListStore.selectionObservable();
    const subscription = selection.subscribe(({ length }) => setCount(length));
    return () => subscription.unsubscribe();
  }, []);
  return count;
}
