import { useCallback, useRef, useSyncExternalStore } from 'react';
import { isEqual } from '../flux/models/utils/equality';
import type { Listenable } from '../global/quenby-store';

/**
 * What `read` gives, now and after every change of the stores. It stays the same object while it is
 * equal, so that nothing is drawn again for a change that does not matter here.
 */
export function useStores<Value>(stores: readonly Listenable[], read: () => Value): Value {
  const last = useRef<{ readonly value: Value } | null>(null);
  const subscribe = useCallback((update: () => void) => {
    const stops = stores.map(store => store.listen(update));
    return () => stops.forEach(stop => stop());
  }, stores);
  return useSyncExternalStore(subscribe, () => {
    const value = read();
    if (!last.current || !isEqual(last.current.value, value)) last.current = { value };
    return last.current.value;
  });
}
