const DEFAULT_BASE_DELAY = 2000;
const DEFAULT_MAX_DELAY = 5 * 60 * 1000;

/** Milliseconds to wait before the next try, before jitter and the limit. */
export type BackoffRule = (baseDelay: number, numTries: number) => number;

export interface BackoffOptions {
  readonly baseDelay?: number;
  readonly maxDelay?: number;
  /** Draws each delay at random below its bound, so that many clients do not come back at once. */
  readonly jitter?: boolean;
}

/**
 * Growing pauses between tries. Wait `currentDelay()` before each try, and call `nextDelay()` after
 * a failed one.
 */
export class BackoffScheduler {
  private tries = 0;
  private delay = 0;
  private readonly baseDelay: number;
  private readonly maxDelay: number;
  private readonly jitter: boolean;
  private readonly getNextBackoffDelay: BackoffRule;

  constructor(opts: BackoffOptions & { readonly getNextBackoffDelay: BackoffRule }) {
    if (!opts?.getNextBackoffDelay) {
      throw new Error('BackoffScheduler: Must pass `getNextBackoffDelay` function');
    }
    this.getNextBackoffDelay = opts.getNextBackoffDelay;
    this.baseDelay = opts.baseDelay || DEFAULT_BASE_DELAY;
    this.maxDelay = opts.maxDelay || DEFAULT_MAX_DELAY;
    this.jitter = opts.jitter ?? true;
  }

  numTries(): number {
    return this.tries;
  }

  currentDelay(): number {
    return this.delay;
  }

  nextDelay(): number {
    const bound = this.getNextBackoffDelay(this.baseDelay, this.tries);
    this.delay = Math.min(this.jitter ? bound * Math.random() : bound, this.maxDelay);
    this.tries += 1;
    return this.delay;
  }

  reset(): void {
    this.tries = 0;
    this.delay = 0;
  }
}

/** Twice as long each time. */
export class ExponentialBackoffScheduler extends BackoffScheduler {
  constructor(opts: BackoffOptions = {}) {
    super({ ...opts, getNextBackoffDelay: (baseDelay, numTries) => baseDelay * 2 ** numTries });
  }
}
