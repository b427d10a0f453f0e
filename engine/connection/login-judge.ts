import { refusesCredentials } from '../error-keys';

const BETWEEN_TWO_REFUSALS = 10_000;

/**
 * Tells a wrong password from a server that has a bad moment. The client stops an account whose
 * login is refused until the person acts, so one refusal is not enough: the server has to say it
 * again on a new connection, 10 seconds later.
 */
export class LoginJudge {
  private firstRefusal: number | null = null;

  constructor(private readonly now: () => number = Date.now) {}

  succeeded(): void {
    this.firstRefusal = null;
  }

  /** What to do after a failed login: "refused" is final; a number is the wait in milliseconds. */
  failed(error: unknown): 'refused' | 'other' | number {
    if (!refusesCredentials(error)) return 'other';
    this.firstRefusal ??= this.now();
    const waited = this.now() - this.firstRefusal;
    return waited >= BETWEEN_TWO_REFUSALS ? 'refused' : BETWEEN_TWO_REFUSALS - waited;
  }
}
