import type { Rectangle } from '../../platform/page-zoom';

/** Of the spot that stays as it is. */
const RADIUS = 64;

const backdrop = document.createElement('tutorial-tip-background');

/**
 * Darkens the window around a point, as soon as it is shown. The control stays within reach: most people
 * press it at once, and what they type into it next would otherwise be taken for shortcuts.
 */
export function placeSpotlight(x: number, y: number, control: Rectangle): void {
  const corner = `${Math.round(x - RADIUS)}px ${Math.round(y - RADIUS)}px`;
  backdrop.style.maskPosition = `0 0, ${corner}`;
  const [left, top] = [`${control.left}px`, `${control.top}px`];
  const [right, bottom] = [
    `${control.left + control.width}px`,
    `${control.top + control.height}px`,
  ];
  const hole = [`${left} ${top}`, `${right} ${top}`, `${right} ${bottom}`, `${left} ${bottom}`];
  const edges = ['0 0', '100% 0', '100% 100%', '0 100%', '0 0', ...hole, hole[0], '0 0'];
  backdrop.style.clipPath = `polygon(evenodd, ${edges.join(', ')})`;
}

let fadingIn = 0;

export function showBackdrop(): void {
  if (!backdrop.isConnected) document.body.append(backdrop);
  fadingIn = requestAnimationFrame(() => backdrop.classList.add('visible'));
}

export function hideBackdrop(): void {
  // Whoever presses the control at once would be left with a dark window in which nothing can be clicked.
  cancelAnimationFrame(fadingIn);
  backdrop.classList.remove('visible');
}
