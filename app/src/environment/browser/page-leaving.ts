import { UnloadProtocol } from '../unload-protocol';

/** Whoever leaves must not be held by a service that does not answer. */
const LONGEST_WAIT_MS = 3000;

let waiting: (() => void)[] = [];

/** Whoever has something to save before the page goes. */
export const unloading = new UnloadProtocol(letGo);

/** Resolves when nothing would get lost any more, at the latest after a few seconds. */
export function prepareToLeave(): Promise<void> {
  return new Promise(resolve => {
    setTimeout(resolve, LONGEST_WAIT_MS);
    waiting.push(resolve);
    letGo();
  });
}

/** Also asks again those who have saved meanwhile. */
function letGo() {
  if (waiting.length === 0 || !unloading.runUnloadCallbacks()) return;
  const ready = waiting;
  waiting = [];
  for (const go of ready) go();
}
