import { useSyncExternalStore } from 'react';
import { ThreadExpansion } from './thread-expansion';

function subscribe(update: () => void): () => void {
  const subscription = ThreadExpansion.changes().subscribe(update);
  return () => subscription.unsubscribe();
}

/** What `read` finds in the open rows, now and after each change. */
export function useExpansion<Value extends string | boolean | null>(
  read: (expansion: typeof ThreadExpansion) => Value,
): Value {
  return useSyncExternalStore(subscribe, () => read(ThreadExpansion));
}
