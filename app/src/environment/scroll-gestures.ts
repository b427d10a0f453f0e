/** A touch pad sends wheel events without a pause until the fingers leave it. */
const PAUSE_MS = 100;

/** Tells the page when the person begins and ends to scroll. */
export function announceScrollGestures(): void {
  let ending: ReturnType<typeof setTimeout> | undefined;
  window.addEventListener(
    'wheel',
    () => {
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
