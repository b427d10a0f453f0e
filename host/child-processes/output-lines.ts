const NEWLINE = 0x0a;

/** Cuts a program's output into lines. A character split between two reads stays whole. */
export class OutputLines {
  private parts: Buffer[] = [];

  /** The lines that these bytes complete. */
  take(bytes: Buffer): string[] {
    const end = bytes.lastIndexOf(NEWLINE);
    if (end < 0) {
      this.parts.push(bytes);
      return [];
    }
    const complete = Buffer.concat([...this.parts, bytes.subarray(0, end)]);
    this.parts = end + 1 < bytes.length ? [bytes.subarray(end + 1)] : [];
    return complete.toString('utf8').split('\n');
  }

  /** What has come since the last newline. */
  get rest(): string {
    return Buffer.concat(this.parts).toString('utf8');
  }

  /** For a line that no memory can hold. Returns how many bytes are lost. */
  drop(): number {
    const length = this.parts.reduce((sum, part) => sum + part.length, 0);
    this.parts = [];
    return length;
  }
}
