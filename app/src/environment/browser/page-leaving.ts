import { UnloadProtocol } from '../unload-protocol';

/** Whoever leaves must not be held by a service that does not answer. */
const LONGEST_WAIT_MS = 3000;

let waiting: (() => void)[] = [];
let isNeeded = true;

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

/** False once whatever is still to be done is done by another page. Nobody shall be asked to stay then. */
export function isPageNeeded(): boolean {
  return isNeeded;
}

/** What is pressed from now on would get lost, or change mail that the person no longer sees. */
export function giveUpPage(): void {
  isNeeded = false;
  window.addEventListener('keydown', event => event.stopImmediatePropagation(), true);
}

/** For a page that loads by itself: the person has not asked for that. */
export function reloadPage(): void {
  isNeeded = false;
  location.reload();
}

/** Also asks again those who have saved meanwhile. */
function letGo() {
  if (waiting.length === 0 || !unloading.runUnloadCallbacks()) return;
  const ready = waiting;
  waiting = [];
  for (const go of ready) go();
}
