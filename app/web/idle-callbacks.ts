/** Safari tells nobody when it is idle. There such work is done a moment later, in small pieces. */
const PIECE_MS = 10;

window.requestIdleCallback ??= work =>
  window.setTimeout(() => {
    const end = performance.now() + PIECE_MS;
    work({ didTimeout: false, timeRemaining: () => Math.max(0, end - performance.now()) });
  }, 1);
