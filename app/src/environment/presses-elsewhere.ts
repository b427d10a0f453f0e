import { isSoonAfter, type Press } from '../platform/double-clicks';

/** The places are those on the screen. */
const channel = new BroadcastChannel('presses');
let last: Press | undefined;
channel.addEventListener('message', ({ data }: MessageEvent<Omit<Press, 'timeStamp'>>) => {
  last = { ...data, timeStamp: performance.now() };
});

/**
 * Whether a press is the second half of a double click that began in another window: that one has closed since, such as
 * after "Send", or this one has come up above it. Tells the other windows of all others.
 */
export function beganElsewhere({ timeStamp, screenX, screenY }: MouseEvent): boolean {
  const place = { clientX: screenX, clientY: screenY };
  if (last && isSoonAfter(last, { ...place, timeStamp })) return true;
  channel.postMessage(place);
  return false;
}
