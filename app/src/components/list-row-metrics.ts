/** The height that a row had when it was last seen, and which item it showed. */
export interface ObservedRow {
  readonly idx: number;
  readonly id: string;
  readonly height: number;
}

/**
 * Where each row of a list lies, also of those that have never been drawn: they count with the usual
 * height. All in pixels.
 */
export class ListRowMetrics {
  private usualHeight = 0;
  private rowCount = 0;
  /** Only of rows that do not have the usual height: with 100,000 rows, that saves most of the work. */
  private readonly heights = new Map<number, number>();
  private readonly ids = new Map<number, string>();
  /** The upper edge of each row, and the end of the last one. */
  private offsets = new Float64Array(1);
  /** The first row from which on the offsets have to be worked out again. */
  private outdatedFrom = 0;

  setDefaultHeight(height: number): void {
    const usual = height > 0 ? height : 1;
    if (usual === this.usualHeight) return;
    this.usualHeight = usual;
    this.forgetHeights();
  }

  defaultHeight(): number {
    return this.usualHeight;
  }

  setCount(count: number): void {
    const whole = Math.max(0, Math.trunc(count) || 0);
    if (whole === this.rowCount) return;
    this.outdatedFrom = Math.min(this.outdatedFrom, whole, this.rowCount);
    this.rowCount = whole;
  }

  count(): number {
    return this.rowCount;
  }

  observe(rows: readonly ObservedRow[]): void {
    // Rows have shifted: the heights known by index would land on the wrong ones.
    const isOther = ({ idx, id }: ObservedRow) => this.ids.has(idx) && this.ids.get(idx) !== id;
    if (rows.some(isOther)) this.forgetHeights();

    for (const { idx, id, height } of rows) {
      if (idx < 0) continue;
      this.ids.set(idx, id);
      const real = height > 0 ? height : this.usualHeight;
      if (this.heightAt(idx) === real) continue;
      if (real === this.usualHeight) this.heights.delete(idx);
      else this.heights.set(idx, real);
      this.outdatedFrom = Math.min(this.outdatedFrom, idx);
    }
  }

  heightAt(index: number): number {
    return this.heights.get(index) ?? this.usualHeight;
  }

  topOf(index: number): number {
    this.bringUpToDate();
    return this.offsets[Math.max(0, Math.min(index, this.rowCount))]!;
  }

  totalHeight(): number {
    return this.topOf(this.rowCount);
  }

  /** The row at this distance from the top; below the last row it is the last one. */
  indexAt(y: number): number {
    if (this.rowCount === 0) return 0;
    this.bringUpToDate();
    const target = y > 0 ? y : 0;
    let low = 0;
    let high = this.rowCount - 1;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (this.offsets[middle + 1]! <= target) low = middle + 1;
      else high = middle;
    }
    return low;
  }

  private forgetHeights() {
    this.heights.clear();
    this.ids.clear();
    this.outdatedFrom = 0;
  }

  private bringUpToDate() {
    const { rowCount, outdatedFrom } = this;
    if (outdatedFrom >= rowCount && this.offsets.length > rowCount) return;
    if (this.offsets.length <= rowCount) {
      // Lists grow a page at a time while somebody scrolls.
      const larger = new Float64Array(2 * rowCount + 1);
      larger.set(this.offsets);
      this.offsets = larger;
    }
    for (let index = outdatedFrom; index < rowCount; index++) {
      this.offsets[index + 1] = this.offsets[index]! + this.heightAt(index);
    }
    this.outdatedFrom = rowCount;
  }
}
