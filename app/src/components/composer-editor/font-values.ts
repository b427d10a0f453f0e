/** What the pickers of the toolbar offer, and which of it comes closest to somebody else's HTML. */

export const DEFAULT_FONT_SIZE = 2;

const SIZE_TEXTS = ['Small', 'Normal', 'Large', 'Huge'];

export const DEFAULT_FONT_OPTIONS = [1, 2, 4, 6].map((value, index) => ({
  name: SIZE_TEXTS[index]!,
  value,
}));

export const DEFAULT_FONT_FACE = 'sans-serif';

export const DEFAULT_FONT_FACE_OPTIONS = [
  { name: 'Sans Serif', value: 'sans-serif' },
  { name: 'Serif', value: 'serif' },
  { name: 'Fixed Width', value: 'monospace' },
  { name: 'Comic Sans MS', value: 'comic sans ms' },
  { name: 'Garamond', value: 'garamond' },
  { name: 'Georgia', value: 'georgia' },
  { name: 'Tahoma', value: 'tahoma' },
  { name: 'Trebuchet MS', value: 'trebuchet ms' },
  { name: 'Verdana', value: 'verdana' },
];

/** HTML's font size for each number of points from 0 to 24. */
export const PT_TO_SIZE = [
  ...[0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 2, 2, 3, 4, 4],
  ...[5, 5, 5, 5, 5, 5, 6, 6, 6, 7],
];

const POINTS_OF_UNIT: Readonly<Record<string, number>> = { px: 0.75, em: 12, pt: 1 };

/** Whichever option is named first in a list of fonts. */
export function convertFace(value: unknown): string {
  const fonts = String(value).toLowerCase();
  const found = DEFAULT_FONT_FACE_OPTIONS.map(option => ({
    ...option,
    position: fonts.indexOf(option.value),
  })).filter(({ position }) => position !== -1);
  found.sort((a, b) => a.position - b.position);
  return found[0]?.value ?? DEFAULT_FONT_FACE;
}

export function convertSize(value: unknown): number {
  if (typeof value === 'number') return value;
  const [, number, unit] = /^(.*?)(px|em|pt)$/.exec(String(value)) ?? [];
  const size = unit && PT_TO_SIZE[Math.round(Number(number) * POINTS_OF_UNIT[unit]!)];
  if (typeof size !== 'number') return DEFAULT_FONT_SIZE;
  return DEFAULT_FONT_OPTIONS.find(option => option.value >= size)?.value ?? DEFAULT_FONT_SIZE;
}

/** Of messages in our windows: what is copied there brings it along, and would stand out in a letter. */
export const isOwnFont = (family: string) => family.includes('Umbrine-Pro');
export const isOwnSize = (size: string) => ['14px', '14.5px'].includes(size);
