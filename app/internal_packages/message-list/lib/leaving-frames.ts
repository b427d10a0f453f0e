/**
 * Out of sight. To remove a frame takes the browser about 10 ms for its document, and a long conversation has
 * hundreds of them: the window would stand still before it shows the next one.
 */
const leaving = document.createElement('div');
leaving.hidden = true;

/** To be called while the frame is still there: what is around it can go at once. */
export function removeFrameLater(frame: HTMLIFrameElement): void {
  // With the focus in a frame that nobody sees, keys would be lost.
  if (!frame.isConnected || frame === document.activeElement) return;
  // Moved in any other way, a frame loses its document at once.
  if (!('moveBefore' in leaving)) return;
  if (!leaving.isConnected) document.body.append(leaving);
  if (!leaving.firstChild) requestIdleCallback(removeSome);
  leaving.moveBefore(frame, null);
}

function removeSome(idle: IdleDeadline): void {
  do leaving.firstChild!.remove();
  while (leaving.firstChild && idle.timeRemaining() > 0);
  if (leaving.firstChild) requestIdleCallback(removeSome);
}
