/** Whoever only reads still moves the mouse or scrolls now and then. */
const LONGEST_STILLNESS_MS = 30_000;

let lastSign = -Infinity;
let pointer = '';
const waiting = new Set<() => void>();

/** From now on it is known when somebody uses this window. */
export function followAttention(): void {
  for (const type of [
    'keydown',
    'mousedown',
    'mousemove',
    'click',
    'wheel',
    'touchstart',
  ] as const) {
    window.addEventListener(type, noteAct, { capture: true, passive: true });
  }
  window.addEventListener('browser-window-focus', noteSign);
}

/** Calls back as soon as somebody is at this window: at once when they have just used it. */
export function whenAttended(callback: () => void): void {
  const isAttended = document.hasFocus() && performance.now() - lastSign < LONGEST_STILLNESS_MS;
  if (isAttended) callback();
  else waiting.add(callback);
}

function noteAct(event: Event): void {
  if (event.type === 'mousemove') {
    // Rows that move below a pointer at rest make such events, too.
    const { screenX, screenY } = event as MouseEvent;
    const point = `${screenX} ${screenY}`;
    if (point === pointer) return;
    pointer = point;
  }
  // The mouse may only be on its way across.
  if (document.hasFocus()) noteSign();
}

function noteSign(): void {
  lastSign = performance.now();
  const callbacks = [...waiting];
  waiting.clear();
  for (const callback of callbacks) callback();
}
