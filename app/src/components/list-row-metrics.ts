/** The height that a row had when it was last seen, and which item it showed. */
export interface ObservedRow {
  readonly idx: number;
  readonly id: string;
  readonly height: number;
}

/**
 * Where each row of a list lies, also of those that have never been drawn: they count with the usual
 * height. All in pixels. Lists have 100,000 rows and learn new heights in each frame while somebody
 * scrolls, so the places are only worked out as far down as somebody asks.
 */
export class ListRowMetrics {
  private usualHeight = 0;
  private rowCount = 0;
  /** Only of rows that do not have the usual height. */
  private readonly heights = new Map<number, number>();
  private readonly ids = new Map<number, string>();
  /** The upper edges of the first rows, one after the other. */
  private tops: number[] = [0];
  private total = 0;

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
    this.rowCount = whole;
    this.total = whole * this.usualHeight;
    for (const [index, height] of this.heights) {
      if (index < whole) this.total += height - this.usualHeight;
    }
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
      const former = this.heightAt(idx);
      if (real === former) continue;
      if (real === this.usualHeight) this.heights.delete(idx);
      else this.heights.set(idx, real);
      if (idx < this.rowCount) this.total += real - former;
      this.tops.length = Math.min(this.tops.length, idx + 1);
    }
  }

  heightAt(index: number): number {
    return this.heights.get(index) ?? this.usualHeight;
  }

  topOf(index: number): number {
    if (index >= this.rowCount) return this.total;
    while (this.tops.length <= index) this.addTop();
    return this.tops[Math.max(0, index)]!;
  }

  totalHeight(): number {
    return this.total;
  }

  /** The row at this distance from the top; below the last row it is the last one. */
  indexAt(y: number): number {
    if (this.rowCount === 0) return 0;
    while (this.tops.at(-1)! <= y && this.tops.length <= this.rowCount) this.addTop();
    let low = 0;
    let high = Math.min(this.tops.length, this.rowCount) - 1;
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (this.tops[middle]! <= y) low = middle;
      else high = middle - 1;
    }
    return low;
  }

  private addTop() {
    const last = this.tops.length - 1;
    this.tops.push(this.tops[last]! + this.heightAt(last));
  }

  private forgetHeights() {
    this.heights.clear();
    this.ids.clear();
    this.tops = [0];
    this.total = this.rowCount * this.usualHeight;
  }
}
