/**
 * Out of sight. To remove a frame takes the browser about 10 ms for its document, and a long conversation has
 * hundreds of them: the window would stand still before it shows the next one.
 */
const leaving = document.createElement('div');
leaving.hidden = true;

/** On a busy machine the window is never idle, and whoever leafs through their mail leaves a frame each time. */
const LONGEST_WAIT_MS = 300;
/** That a window which is not idle may spend on them at a time. */
const PIECE_MS = 30;

/** To be called while the frame is still there: what is around it can go at once. */
export function removeFrameLater(frame: HTMLIFrameElement): void {
  // With the focus in a frame that nobody sees, keys would be lost.
  if (!frame.isConnected || frame === document.activeElement) return;
  // Moved in any other way, a frame loses its document at once.
  if (!('moveBefore' in leaving)) return;
  if (!leaving.isConnected) document.body.append(leaving);
  if (!leaving.firstChild) removeSoon();
  leaving.moveBefore(frame, null);
}

function removeSoon(): void {
  requestIdleCallback(removeSome, { timeout: LONGEST_WAIT_MS });
}

function removeSome(idle: IdleDeadline): void {
  const end = performance.now() + (idle.didTimeout ? PIECE_MS : idle.timeRemaining());
  do leaving.firstChild!.remove();
  while (leaving.firstChild && performance.now() < end);
  if (leaving.firstChild) removeSoon();
}
