import type { Engine } from '../engine';
import type { Permission } from './dispatch';
import type { WrittenDraft } from './said-elsewhere';
import { requireStanding, type DecidedDraft } from './still-stands';

/** Up to then nobody has had the time to take up another device. */
const JUST_SENT = 10_000;
/** What somebody sends by hand does not wait for the server for incoming mail. */
const SHORT_PATIENCE = 5000;
/** After a longer wait much may have happened. The server for outgoing mail hangs up on those who are silent. */
const LONG_PATIENCE = 45_000;

/** A draft that somebody has sent, and that other devices have too. */
export class SentByHand implements Permission {
  constructor(
    private readonly engine: Engine,
    private readonly draft: WrittenDraft,
    private readonly decided: DecidedDraft,
    /** Called when this may take long, and other messages need not wait. */
    private readonly giveWay: () => void,
  ) {}

  async beforeLetter(isFirst: boolean): Promise<void> {
    if (!isFirst) return;
    const hasWaited = Math.abs(Date.now() - this.decided.at) > JUST_SENT;
    if (hasWaited) {
      this.giveWay();
      // The one for outgoing mail has just answered.
      void this.engine.server.wake();
    }
    const patience = hasWaited ? LONG_PATIENCE : SHORT_PATIENCE;
    await requireStanding(this.engine, this.draft, this.decided, patience);
  }

  async giveBack(): Promise<void> {
    // Nobody waits for it.
  }
}
