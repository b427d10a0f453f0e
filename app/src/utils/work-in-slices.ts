/** Short enough for the window to draw its next frame in time. */
const LONGEST_MS = 8;

/** For long work that must not hold up the window: it lets everybody else have their turn. */
export class WorkInSlices {
  private begin = performance.now();

  /** To be awaited between small pieces of the work. Mostly goes on at once. */
  async pause(): Promise<void> {
    if (performance.now() - this.begin < LONGEST_MS) return;
    await new Promise(resolve => setTimeout(resolve, 0));
    this.begin = performance.now();
  }
}
