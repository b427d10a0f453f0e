export interface Size {
  readonly width: number;
  readonly height: number;
}

const MOST_PIXELS = 250;
/** Drawn much smaller at once, a picture gets coarse. */
const SMALLEST_FACTOR = 0.6;

/** The sizes in which a picture is drawn one after the other, until it is small enough. */
export function drawnSizes({ width, height }: Size): readonly Size[] {
  const wanted = Math.min(MOST_PIXELS / width, MOST_PIXELS / height, 1);
  let steps = 1;
  while (wanted ** (1 / steps) < SMALLEST_FACTOR) steps++;
  const factor = wanted ** (1 / steps);
  const sizes: Size[] = [];
  for (let size: Size = { width, height }; sizes.length < steps; sizes.push(size)) {
    size = { width: Math.floor(size.width * factor), height: Math.floor(size.height * factor) };
  }
  return sizes;
}
