/** Colours as the browser has worked them out. */
export interface PaintedColor {
  readonly red: number;
  readonly green: number;
  readonly blue: number;
  readonly alpha: number;
}

/** Null for forms that only say something about colour spaces. */
export function parseColor(computed: string): PaintedColor | null {
  const inside = /^rgba?\((.*)\)$/.exec(computed.trim())?.[1];
  const numbers =
    inside
      ?.split(/[\s,/]+/)
      .filter(Boolean)
      .map(Number) ?? [];
  if (numbers.length < 3 || numbers.some(Number.isNaN)) return null;
  const [red, green, blue, alpha = 1] = numbers as [number, number, number, number?];
  return { red, green, blue, alpha };
}

/** How bright people see a colour: 0 is black, 1 is white. */
export function luminance({ red, green, blue }: PaintedColor): number {
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue);
}

function linear(channel: number): number {
  const value = channel / 255;
  return value <= 0.03928 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
}
