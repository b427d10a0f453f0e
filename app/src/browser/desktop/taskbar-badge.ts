/** Width and height of the picture, in pixels. */
export const BADGE_SIZE = 16;

/** Each with its five rows; in a row, the highest of three bits is on the left. */
const GLYPHS: Readonly<Record<string, readonly number[]>> = {
  '0': [7, 5, 5, 5, 7],
  '1': [2, 6, 2, 2, 7],
  '2': [7, 1, 7, 4, 7],
  '3': [7, 1, 7, 1, 7],
  '4': [5, 5, 7, 1, 1],
  '5': [7, 4, 7, 1, 7],
  '6': [7, 4, 7, 5, 7],
  '7': [7, 1, 1, 1, 1],
  '8': [7, 5, 7, 5, 7],
  '9': [7, 5, 7, 1, 7],
  '+': [0, 2, 7, 2, 0],
};
const GLYPH_WIDTH = 3;
const GLYPH_HEIGHT = 5;

/** Blue, green and red, as Windows orders them. */
const DISC = [0xff, 0x79, 0x29] as const;

/** A number on a blue disc. Each pixel is blue, green, red and alpha, from the upper left on. */
export function createBadgeIcon(text: string): Buffer {
  const pixels = Buffer.alloc(BADGE_SIZE * BADGE_SIZE * 4);
  const paint = (x: number, y: number, color: readonly number[]) =>
    pixels.set(color, (y * BADGE_SIZE + x) * 4);

  const radius = BADGE_SIZE / 2;
  for (let y = 0; y < BADGE_SIZE; y++) {
    for (let x = 0; x < BADGE_SIZE; x++) {
      const distance = Math.hypot(x + 0.5 - radius, y + 0.5 - radius);
      if (distance > radius) continue;
      const alpha = Math.min(1, radius - distance + 0.5);
      paint(x, y, [...DISC, Math.round(alpha * 255)]);
    }
  }

  const width = text.length * (GLYPH_WIDTH + 1) - 1;
  const left = Math.round((BADGE_SIZE - width) / 2);
  const top = Math.round((BADGE_SIZE - GLYPH_HEIGHT) / 2);
  for (const [index, character] of [...text].entries()) {
    for (const [row, bits] of (GLYPHS[character] ?? []).entries()) {
      for (let column = 0; column < GLYPH_WIDTH; column++) {
        const x = left + index * (GLYPH_WIDTH + 1) + column;
        const isLit = (bits >> (GLYPH_WIDTH - 1 - column)) & 1;
        if (isLit && x >= 0 && x < BADGE_SIZE) paint(x, top + row, [0xff, 0xff, 0xff, 0xff]);
      }
    }
  }
  return pixels;
}
