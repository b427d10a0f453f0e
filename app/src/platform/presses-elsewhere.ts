import { isSoonAfter, type Place, type Press } from './double-clicks';

interface PressElsewhere extends Place {
  /** In milliseconds since 1970: a busy window hears of it later, and must not take the next press for its half. */
  readonly pressedAt: number;
}

/** The places are those on the screen. */
const channel = new BroadcastChannel('presses');
let last: Press | undefined;
channel.addEventListener('message', ({ data }: MessageEvent<PressElsewhere>) => {
  const { clientX, clientY, pressedAt } = data;
  last = { clientX, clientY, timeStamp: pressedAt - pageBegan() };
});

/** Not `performance.timeOrigin`: a computer's sleep would lie between the clocks of two windows. */
const pageBegan = () => Date.now() - performance.now();

/**
 * Whether a press is the second half of a double click that began in another window: that one has closed since, such as
 * after "Send", or this one has come up above it. Tells the other windows of all others.
 */
export function beganElsewhere({ timeStamp, screenX, screenY }: MouseEvent): boolean {
  const place = { clientX: screenX, clientY: screenY };
  if (last && isSoonAfter(last, { ...place, timeStamp })) return true;
  channel.postMessage({ ...place, pressedAt: pageBegan() + timeStamp });
  return false;
}
