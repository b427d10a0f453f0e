/** Where each emoji stands in the picker's grid, in pixels of the screen from the top of the canvas. */

export const CELL = 34;
const COLUMNS = 6;
const FIRST_TOP = 25;
const GAP = 14;
const LEFT = 8;
const RIGHT = 201;

export interface Band {
  readonly title: string;
  readonly names: readonly string[];
  readonly top: number;
  readonly bottom: number;
}

export function bandsOf(categories: ReadonlyMap<string, readonly string[]>): Band[] {
  let top = FIRST_TOP;
  return [...categories].map(([title, names]) => {
    const bottom = top + Math.ceil(names.length / COLUMNS) * CELL;
    const band = { title, names, top, bottom };
    top = bottom + GAP;
    return band;
  });
}

export function emojiAt(bands: readonly Band[], x: number, y: number): string | undefined {
  const band = bands.find(({ top, bottom }) => y >= top && y <= bottom);
  if (!band || x < LEFT || x > RIGHT) return undefined;
  const column = Math.round((x + 5) / CELL);
  const row = Math.round((y - band.top + 10) / CELL);
  return band.names[column + (row - 1) * COLUMNS - 1];
}

/** The last category that the view's upper edge is in; between two of them there is none. */
export function titleAt(bands: readonly Band[], scrollTop: number): string | undefined {
  if (scrollTop === 0) return bands[0]?.title;
  return bands.findLast(({ top, bottom }) => scrollTop >= top && scrollTop <= bottom)?.title;
}
