/*
 * Draws the picture beside a message box's text: a ground filled with a colour and a white sign
 * stroked over it, on a 32 by 32 grid. The kind picks colour and paths from one table, and the
 * finished element is in no document until the caller places it.
 */
import type { MessageBoxOptions } from './dialog-options';

const SVG = 'http://www.w3.org/2000/svg';
const CIRCLE = 'M16 2a14 14 0 1 0 0 28 14 14 0 0 0 0-28z';
const TRIANGLE =
  'M13.4 4.6 2.6 24.1A3 3 0 0 0 5.2 28.6h21.6a3 3 0 0 0 2.6-4.5L18.6 4.6a3 3 0 0 0-5.2 0z';

/**
 * Without the kinds that have no picture, the table below compiles only if it covers each one
 * left.
 */
type Kind = Exclude<MessageBoxOptions['type'], 'none' | undefined>;

/** Colour, ground and sign of each kind; the signs are strokes. */
const ICONS: Readonly<Record<Kind, readonly [colour: string, ground: string, sign: string]>> = {
  info: ['#5b6ae0', CIRCLE, 'M16 9.6v.2M16 14.6v7.8'],
  question: [
    '#5b6ae0',
    CIRCLE,
    'M12.4 12.6a3.7 3.7 0 1 1 5.3 3.3c-1.1.6-1.7 1.3-1.7 2.6M16 22.6v.2',
  ],
  warning: ['#d08a1d', TRIANGLE, 'M16 11.6v7M16 23.2v.2'],
  error: ['#d64a42', CIRCLE, 'M11.6 11.6l8.8 8.8M20.4 11.6l-8.8 8.8'],
};

export function messageBoxIcon(type: NonNullable<MessageBoxOptions['type']>): SVGElement | null {
  if (type === 'none') return null;
  const [colour, ground, sign] = ICONS[type];
  const icon = vector('svg', {
    viewBox: '0 0 32 32',
    width: '32',
    height: '32',
    'aria-hidden': 'true',
  });
  // The ground goes in first, since later paths are painted over earlier ones. Round caps turn the
  // signs' 0.2 long strokes into dots.
  icon.append(
    vector('path', { d: ground, fill: colour }),
    vector('path', {
      d: sign,
      fill: 'none',
      stroke: '#fff',
      'stroke-width': '2.6',
      'stroke-linecap': 'round',
      'stroke-linejoin': 'round',
    }),
  );
  return icon;
}

function vector(tag: string, attributes: Readonly<Record<string, string>>): SVGElement {
  // Plain createElement would make unknown HTML elements, which draw nothing.
  const made = document.createElementNS(SVG, tag);
  for (const [name, value] of Object.entries(attributes)) made.setAttribute(name, value);
  return made;
}
