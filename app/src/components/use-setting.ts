import { useCallback, useSyncExternalStore } from 'react';

/**
 * A setting that is no object, now and after every change. Also for what reads it itself while it is
 * drawn, such as the functions that write dates.
 */
export function useSetting(keyPath: string): any {
  const subscribe = useCallback(
    (update: () => void) => {
      const change = AppEnv.config.onDidChange(keyPath, update);
      return () => change.dispose();
    },
    [keyPath],
  );
  return useSyncExternalStore(subscribe, () => AppEnv.config.get(keyPath));
}
