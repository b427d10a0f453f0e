import { refusesCredentials } from '../error-keys';

const BETWEEN_TWO_REFUSALS = 10_000;

/**
 * Tells a wrong password from a server that has a bad moment. The client tells the person of a refused login, and
 * leaves the server alone for a while, so one refusal is not enough: the server has to say it again on a new
 * connection, 10 seconds later.
 */
export class LoginJudge {
  private firstRefusal: number | null;

  /** @param wasRefused the same password, before this engine has begun: then once more is enough */
  constructor(
    wasRefused = false,
    private readonly now: () => number = () => performance.now(),
  ) {
    this.firstRefusal = wasRefused ? -Infinity : null;
  }

  /** Refused, and not let in since. */
  get isInDoubt(): boolean {
    return this.firstRefusal !== null;
  }

  /** In milliseconds: until then, another refusal would tell nothing new. */
  get pause(): number {
    if (this.firstRefusal === null) return 0;
    return Math.max(this.firstRefusal + BETWEEN_TWO_REFUSALS - this.now(), 0);
  }

  succeeded(): void {
    this.firstRefusal = null;
  }

  /** What to do after a failed login: "refused" is final; a number is the wait in milliseconds. */
  failed(error: unknown): 'refused' | 'other' | number {
    if (!refusesCredentials(error)) return 'other';
    this.firstRefusal ??= this.now();
    return this.pause || 'refused';
  }
}
