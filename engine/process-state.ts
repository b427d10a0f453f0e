import { NO_OBSTACLES, areSameObstacles, type Obstacles } from '../app/src/flux/models/obstacles';
import type { ClientOutput } from './line-protocol';

/** Tells the client how this engine fares, whenever that changes. */
export class ProcessState {
  private now: Obstacles = { ...NO_OBSTACLES, isLoginAwaited: true };
  /** At first the client still believes what an earlier engine has said last. */
  private isTold = false;

  constructor(
    private readonly accountId: string,
    private readonly output: ClientOutput,
  ) {}

  note(change: Partial<Obstacles>): void {
    const next = { ...this.now, ...change };
    if (this.isTold && areSameObstacles(next, this.now)) return;
    this.now = next;
    this.isTold = true;
    this.output.print({
      type: 'persist',
      modelClass: 'ProcessState',
      modelJSONs: [{ accountId: this.accountId, ...next }],
    });
  }
}
