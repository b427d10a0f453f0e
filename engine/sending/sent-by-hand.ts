import { setTimeout as pause } from 'node:timers/promises';
import type { OpenFolder } from '../connection/open-folder';
import type { Engine } from '../engine';
import { inTime } from '../in-time';
import { claimMessage, keywordFor, SENDS } from './claims';
import type { DecidedDraft } from './decided-draft';
import type { Permission } from './dispatch';
import type { WrittenDraft } from './said-elsewhere';
import { requireStanding } from './still-stands';
import { isWrittenOnElsewhere } from './traces';
import { NotFromHere } from './verdict';

/** Up to then nobody has had the time to take up another device. */
const JUST_SENT = 10_000;
/** What somebody sends by hand does not wait for the server for incoming mail. */
const SHORT_PATIENCE = 5000;
/** After a longer wait much may have happened. The server for outgoing mail hangs up on those who are silent. */
const LONG_PATIENCE = 45_000;
/** For another device that is at it. It may have been switched off: two letters are better than none. */
const LONGEST_TURN = 15_000;
const BETWEEN_LOOKS = 1000;

/**
 * A draft that somebody has sent, and that other devices have too. When it is sent on two of them in the same moment,
 * the first to mark the server's copy goes first, and the other finds out what has become of it.
 */
export class SentByHand implements Permission {
  private isClaimed = false;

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
    const turn = await this.takeTurn(patience);
    await requireStanding(this.engine, this.draft, this.decided, turn === 'none' ? 0 : patience);
    if (turn === 'written on elsewhere') throw new NotFromHere({ is: 'gone', replacedBy: [] });
  }

  /** Nobody has got it, and another device need not wait for this one. */
  async giveBack(): Promise<void> {
    if (!this.isClaimed || !this.engine.server.isUp) return;
    this.isClaimed = false;
    const keyword = keywordFor(SENDS, this.engine.state);
    const release = this.onCopy((open, uid) => open.removeFlags([uid], [keyword]));
    await inTime(release, SHORT_PATIENCE);
  }

  /** "none": the server has not answered in time. */
  private async takeTurn(patience: number): Promise<'ours' | 'written on elsewhere' | 'none'> {
    const start = performance.now();
    for (;;) {
      let isLate = false;
      const claim = this.onCopy(async (open, uid) => {
        if (await isWrittenOnElsewhere(this.engine, open, uid, this.draft)) return 'written on';
        // Nobody would take the mark away again.
        if (isLate) return undefined;
        return claimMessage(open, uid, SENDS, this.engine.state);
      });
      const answer = await inTime(claim, patience);
      isLate = answer === 'none';
      if (answer === 'none') return 'none';
      if (answer === 'written on') return 'written on elsewhere';
      this.isClaimed = answer?.holder === 'us';
      const isElsewhere = answer?.holder === 'another computer';
      if (!isElsewhere || performance.now() - start > LONGEST_TURN) return 'ours';
      this.giveWay();
      await pause(BETWEEN_LOOKS);
    }
  }

  /** Undefined when there is none, or the server does not let us. */
  private async onCopy<T>(
    work: (open: OpenFolder, uid: number) => Promise<T>,
  ): Promise<T | undefined> {
    const { folders, log, server } = this.engine;
    const path = folders.withRole('drafts')?.path;
    if (!path) return undefined;
    try {
      return await server.once('task', session =>
        session.inFolder(path, async open => {
          const uid = (await open.uidsOfMessageId(this.draft.hMsgId)).at(-1);
          return uid === undefined ? undefined : work(open, uid);
        }),
      );
    } catch (error) {
      log.write('A draft could not be marked as being sent', error);
      return undefined;
    }
  }
}
