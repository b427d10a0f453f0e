export interface QueryRangeOptions {
  readonly limit?: number | null;
  readonly offset?: number | null;
  readonly start?: number;
  readonly end?: number;
}

/** The rows of a query's result that are wanted: a window of them, or all. */
export class QueryRange {
  /** How many rows; null for all. */
  readonly limit: number | null;
  /** The first row, counted from 0; null where none is named. */
  readonly offset: number | null;

  constructor({ limit, offset, start, end }: QueryRangeOptions) {
    if (offset === undefined) offset = start;
    if (limit === undefined && end !== undefined) limit = end - (offset ?? 0);
    if (limit === undefined) throw new Error('You must specify a limit');
    if (offset === undefined) throw new Error('You must specify an offset');
    this.limit = limit;
    this.offset = offset;
  }

  /** The whole result. */
  static infinite(): QueryRange {
    return new QueryRange({ limit: null, offset: null });
  }

  static rangeWithUnion(a: QueryRange, b: QueryRange): QueryRange {
    if (a.isInfinite() || b.isInfinite()) return QueryRange.infinite();
    if (!a.isContiguousWith(b)) {
      throw new Error('You cannot union ranges which do not touch or intersect.');
    }
    return new QueryRange({
      start: Math.min(a.first, b.first),
      end: Math.max(a.end, b.end),
    });
  }

  /** What `a` has and `b` has not: nothing, one piece, or one on either side of `b`. */
  static rangesBySubtracting(a: QueryRange, b: QueryRange): QueryRange[] {
    if (a.isInfinite() || b.isInfinite()) throw new Error('You cannot subtract infinite ranges.');
    const pieces: QueryRange[] = [];
    if (b.first > a.first) {
      pieces.push(new QueryRange({ start: a.first, end: Math.min(a.end, b.first) }));
    }
    if (b.end < a.end) {
      pieces.push(new QueryRange({ start: Math.max(a.first, b.end), end: a.end }));
    }
    return pieces;
  }

  get start(): number | null {
    return this.offset;
  }

  get end(): number {
    return this.first + (this.limit ?? 0);
  }

  private get first(): number {
    return this.offset ?? 0;
  }

  clone(): QueryRange {
    return new QueryRange({ limit: this.limit, offset: this.offset });
  }

  isInfinite(): boolean {
    return this.limit === null && this.offset === null;
  }

  isEqual(other: QueryRange): boolean {
    return this.start === other.start && this.end === other.end;
  }

  /** Whether the two touch or overlap, so that together they are one range. */
  isContiguousWith(other: QueryRange): boolean {
    if (this.isInfinite() || other.isInfinite()) return true;
    return other.first <= this.end && this.first <= other.end;
  }

  toString(): string {
    return `QueryRange{${this.start} - ${this.end}}`;
  }
}
