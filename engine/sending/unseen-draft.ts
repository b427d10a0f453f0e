import type { Engine } from '../engine';
import type { Permission } from './dispatch';
import type { WrittenDraft } from './said-elsewhere';
import { requireNeverSent } from './still-stands';

/** The server for outgoing mail hangs up on those who are silent for longer. */
const PATIENCE = 45_000;

/**
 * A draft that was on no server yet. Nobody else can have sent it, but it can have left from here: after a loss
 * people put back a copy of their files, and this engine may have begun with one.
 */
export class UnseenDraft implements Permission {
  constructor(
    private readonly engine: Engine,
    private readonly draft: WrittenDraft,
    /** Called when this may take long, and other messages need not wait. */
    private readonly giveWay: () => void,
  ) {}

  async beforeLetter(isFirst: boolean): Promise<void> {
    const isFromBefore = this.draft.date * 1000 < performance.timeOrigin;
    if (!isFirst || !isFromBefore) return;
    this.giveWay();
    // The one for outgoing mail has just answered.
    void this.engine.server.wake();
    await requireNeverSent(this.engine, this.draft, PATIENCE);
  }

  async giveBack(): Promise<void> {
    // Nobody waits for it.
  }
}
