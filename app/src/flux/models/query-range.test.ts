/*
 * Checks the arithmetic of row windows, whose start counts and whose end does not: how they are
 * built, what subtraction leaves, and when two of them join into one.
 */
import { describe, expect, it } from 'vitest';
import { QueryRange } from './query-range';

const rows = (start: number, end: number) => new QueryRange({ start, end });
const text = (range: QueryRange) => `${range.start}-${range.end}`;

describe('QueryRange', () => {
  it('is made from its ends or its size, and needs both values', () => {
    expect(rows(10, 30)).toMatchObject({ offset: 10, limit: 20 });
    expect(() => new QueryRange({ offset: 5 })).toThrow('You must specify a limit');
    expect(() => new QueryRange({ limit: 5 })).toThrow('You must specify an offset');
  });

  it('is infinite only without both', () => {
    expect(QueryRange.infinite().isInfinite()).toBe(true);
    // Both values must be null for that: a limit of 0 is a window without rows. An infinite range
    // still prints an end of 0, since a null limit counts as 0 there.
    expect(new QueryRange({ limit: 0, offset: null }).isInfinite()).toBe(false);
    expect(String(QueryRange.infinite())).toBe('QueryRange{null - 0}');
  });

  it.each([
    [rows(0, 200), rows(0, 50), '50-200'],
    [rows(0, 200), rows(50, 100), '0-50 100-200'],
    [rows(0, 200), rows(0, 300), ''],
    [rows(100, 200), rows(0, 50), '100-200'],
    [rows(0, 50), rows(50, 100), '0-50'],
  ])('%s without %s', (a, b, rest) => {
    expect(QueryRange.rangesBySubtracting(a, b).map(text).join(' ')).toBe(rest);
  });

  it.each([
    [rows(0, 50), rows(50, 100), '0-100'],
    [rows(10, 20), rows(0, 30), '0-30'],
    [rows(0, 50), rows(51, 100), null],
    [rows(0, 50), QueryRange.infinite(), 'null-0'],
  ])('%s together with %s', (a, b, union) => {
    // Asked both ways round, since touching must not depend on the order. Rows 0-50 and 50-100
    // touch at 50, while 51-100 leaves a gap at row 50.
    expect([a.isContiguousWith(b), b.isContiguousWith(a)]).toEqual([!!union, !!union]);
    if (union) expect(text(QueryRange.rangeWithUnion(a, b))).toBe(union);
    else expect(() => QueryRange.rangeWithUnion(a, b)).toThrow('do not touch or intersect');
  });
});
