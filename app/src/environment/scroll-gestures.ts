/** A touch pad sends wheel events without a pause until the fingers leave it. */
const PAUSE_MS = 100;

/** What a mouse wheel turns by in one step. */
const NOTCH = 120;

/** Browsers tell more than the standard asks for. */
interface TurnedWheel extends WheelEvent {
  readonly wheelDeltaX?: number;
  readonly wheelDeltaY?: number;
}

/**
 * Whether a mouse has sent it. Its wheel may tilt, also while it turns: each notch to the side would be far
 * enough to archive a conversation.
 */
const isOfMouse = ({ wheelDeltaX = 0, wheelDeltaY = 0 }: TurnedWheel) =>
  wheelDeltaX % NOTCH === 0 && wheelDeltaY % NOTCH === 0;

/** Tells the page when the person begins and ends to scroll. */
export function announceScrollGestures(): void {
  let ending: ReturnType<typeof setTimeout> | undefined;
  window.addEventListener(
    'wheel',
    event => {
      if (isOfMouse(event)) return;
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
