/** Short enough for the window to draw its next frame in time. */
const LONGEST_MS = 8;

/** For long work that must not hold up the window: it lets everybody else have their turn. */
export class WorkInSlices {
  /** When the work began in this turn; null after it. */
  private begin: number | null = null;

  /** To be awaited between small pieces of the work. Mostly goes on at once. */
  async pause(): Promise<void> {
    if (this.begin === null) {
      this.begin = performance.now();
      // Whoever has waited for something else meanwhile has let the others have their turn.
      setTimeout(() => (this.begin = null), 0);
    }
    if (performance.now() - this.begin < LONGEST_MS) return;
    await new Promise(resolve => setTimeout(resolve, 0));
  }
}
