import type { ServerRefusal } from '../connection/server-refusal';

/** In milliseconds. Somebody empties a large folder, or the server copies it: that is over by then. */
const LONGEST_BUSY = 10 * 60_000;

interface Busy {
  readonly waited: number;
  /** By the clock that nobody can set. */
  readonly lastAt: number;
}

/**
 * What the server calls busy. A folder can stay locked or damaged for days, and all that is done to the account's mail
 * would wait behind the first task that needs it.
 */
export class BusyFolders {
  private readonly busy = new Map<string, Busy>();

  /** Whether the refusal counts by now. With it, those of the next tasks count at once. */
  isEnough({ isBusy, what }: ServerRefusal, wait: number): boolean {
    if (!isBusy) return false;
    const known = this.busy.get(what);
    const isSame = known !== undefined && performance.now() - known.lastAt < LONGEST_BUSY;
    const waited = isSame ? known.waited : 0;
    this.busy.set(what, { waited: waited + wait, lastAt: performance.now() });
    return waited >= LONGEST_BUSY;
  }

  /** The server has done it. */
  forget({ what }: ServerRefusal): void {
    this.busy.delete(what);
  }
}
