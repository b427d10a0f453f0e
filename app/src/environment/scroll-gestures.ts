/** A touch pad sends wheel events without a pause until the fingers leave it. */
const PAUSE_MS = 100;

/** What a mouse wheel turns by in one step. */
const NOTCH = 120;

/** A wheel that tilts sends whole notches to the side, each far enough to archive a conversation. */
const isTilt = (event: WheelEvent & { readonly wheelDeltaX?: number }) =>
  event.deltaX !== 0 && event.deltaY === 0 && (event.wheelDeltaX ?? 0) % NOTCH === 0;

/** Tells the page when the person begins and ends to scroll. */
export function announceScrollGestures(): void {
  let ending: ReturnType<typeof setTimeout> | undefined;
  window.addEventListener(
    'wheel',
    event => {
      if (isTilt(event)) return;
      if (ending === undefined) window.dispatchEvent(new Event('gesture-scroll-begin'));
      clearTimeout(ending);
      ending = setTimeout(() => {
        ending = undefined;
        window.dispatchEvent(new Event('gesture-scroll-end'));
      }, PAUSE_MS);
    },
    { capture: true, passive: true },
  );
}
