import { useSyncExternalStore } from 'react';
import { ALT_KEY_STATE_CHANGE } from '../keymaps/alt-key';

function onChanged(tell: () => void): () => void {
  document.addEventListener(ALT_KEY_STATE_CHANGE, tell);
  return () => document.removeEventListener(ALT_KEY_STATE_CHANGE, tell);
}

/** Whether Alt is held. */
export function useAltKey(): boolean {
  return useSyncExternalStore(onChanged, () => AppEnv.keymaps.getIsAltKeyDown());
}
