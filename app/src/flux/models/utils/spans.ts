/** The whole numbers from `left` towards `right`, up or down. */
export function range(left: number, right: number, inclusive = true): number[] {
  const step = left < right ? 1 : -1;
  const length = Math.abs(right - left) + (inclusive ? 1 : 0);
  return Array.from({ length }, (_nothing, index) => left + index * step);
}

export interface Span {
  readonly start: number;
  readonly end: number;
}

export function overlapsBounds(bounds: Span, test: Span): boolean {
  return test.start <= bounds.end && test.end >= bounds.start;
}

type Rect = Pick<DOMRectReadOnly, 'left' | 'right' | 'top' | 'bottom'>;

/** Whether any of `r2` shows inside `r1`. Touching edges count. */
export function rectVisibleInRect(r1: Rect, r2: Rect): boolean {
  return !(r2.left > r1.right || r2.right < r1.left || r2.top > r1.bottom || r2.bottom < r1.top);
}
