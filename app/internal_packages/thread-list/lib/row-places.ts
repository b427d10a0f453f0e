/**
 * Which row of the list belongs to which conversation. They differ: an open conversation has several
 * rows, and one in a closed group has none. Only some conversations are loaded; beyond them, each
 * counts as one row.
 */
export class RowPlaces {
  /** By conversation: how many rows lie before it. */
  private readonly starts: readonly number[];
  private readonly rowCount: number;

  /** @param rowCounts of the loaded conversations */
  constructor(
    private readonly threadOffset: number,
    readonly rowOffset: number,
    rowCounts: readonly number[],
  ) {
    let rows = 0;
    this.starts = rowCounts.map(count => (rows += count) - count);
    this.rowCount = rows;
  }

  rowOfThread(thread: number): number {
    const index = thread - this.threadOffset;
    if (index < 0) return Math.max(0, this.rowOffset + index);
    const beyond = index - this.starts.length;
    return this.rowOffset + (this.starts[index] ?? this.rowCount + beyond);
  }

  threadOfRow(row: number): number {
    const index = row - this.rowOffset;
    if (index < 0) return Math.max(0, this.threadOffset + index);
    if (index >= this.rowCount) {
      return this.threadOffset + this.starts.length + index - this.rowCount;
    }
    return this.threadOffset + this.starts.findLastIndex(start => start <= index);
  }
}
