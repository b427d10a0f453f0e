/** Of the spot that stays as it is. */
const RADIUS = 64;

const backdrop = document.createElement('tutorial-tip-background');

/** Darkens the window around a point, as soon as it is shown. */
export function placeSpotlight(x: number, y: number): void {
  const corner = `${Math.round(x - RADIUS)}px ${Math.round(y - RADIUS)}px`;
  backdrop.style.maskPosition = `0 0, ${corner}`;
}

export function showBackdrop(): void {
  if (!backdrop.isConnected) document.body.append(backdrop);
  requestAnimationFrame(() => backdrop.classList.add('visible'));
}

export function hideBackdrop(): void {
  backdrop.classList.remove('visible');
}
