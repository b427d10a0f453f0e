import { setTimeout as pause } from 'node:timers/promises';
import { copiesIn, type Copy } from '../connection/copies';
import type { OpenFolder } from '../connection/open-folder';
import { ConnectionLost } from '../connection/server-connection';
import type { Engine } from '../engine';
import { despiteLosses } from '../tasks/despite-losses';
import { unlessAborted } from '../unless-aborted';
import { isDecidedElsewhere } from './announced-sending';
import { claimMessage, keywordFor, keywordsFor, SENDS } from './claims';
import type { DecidedDraft } from './decided-draft';
import type { Permission } from './dispatch';
import type { WrittenDraft } from './said-elsewhere';
import { requireStanding, requireUnsent } from './still-stands';
import { findLeftSince, isWrittenOnElsewhere } from './traces';
import { NotFromHere, sentElsewhere, WrittenAnew } from './verdict';

/** The server for outgoing mail may have the draft from that computer. */
const HANDS_OVER = 'hands-over';

const BETWEEN_LOOKS = 5000;
/**
 * Longer than a try to deliver it, and before the next one it is given back: a computer that is still at it has
 * been switched off.
 */
const LONGEST_CLAIM = 20 * 60_000;
/** After a longer wait, or a night's sleep, another computer may have taken over. */
const CLAIM_IS_FRESH = 60_000;
/** For what is only a courtesy to the others. */
const LONGEST_MARKING = 5000;

type MarkCopy = (open: OpenFolder, uid: number) => Promise<void>;

/**
 * A draft that several computers may be about to send at the same time. Whoever claims the server's copy
 * sends it, and the others wait until the copy is gone. When the sender vanishes another one takes over,
 * unless the message may have left: then the person decides, as after a crash here.
 */
export class ScheduledDraft implements Permission {
  private ours:
    { readonly path: string; readonly uidValidity: number; readonly copy: Copy } | undefined;
  /** What the words say that are about to leave. */
  private leaving: Copy | undefined;
  private isHandedOver = false;
  private claimedAt = -Infinity;
  /** Each look at the draft does. */
  private breaksConnection = false;
  /** Since when another computer has been at it, by our clock: nobody knows what theirs says. */
  private other: { readonly keyword: string; readonly since: number } | undefined;

  constructor(
    private readonly engine: Engine,
    private readonly draft: WrittenDraft,
    private readonly decided: DecidedDraft,
    private readonly callOff: AbortSignal,
    /** Called before this has to wait and other messages need not. */
    private readonly giveWay: () => void,
  ) {}

  /**
   * Resolves when the draft can be sent from here, with the newest copy on the server, which is to leave; with
   * undefined when that could not be found out. Fails with `NotFromHere`.
   */
  async claim(): Promise<Copy | undefined> {
    this.leaving = await this.claimNow();
    return this.leaving;
  }

  /** Whether others have put the copy there since it was decided that the draft leaves. */
  isWrittenSince({ uid }: Copy): boolean {
    const { copies, wasWhole = false } = this.decided;
    return wasWhole && !copies.some(copy => copy.uid === uid);
  }

  /** Fails with `WrittenAnew` when there are newer words than those that are about to leave. */
  private async claimAgain(): Promise<void> {
    const newest = await this.claimNow();
    if (newest && this.leaving && newest.uid !== this.leaving.uid) throw new WrittenAnew();
  }

  private async claimNow(): Promise<Copy | undefined> {
    this.giveWay();
    for (;;) {
      const found = await this.lookDespiteLosses();
      if (found !== 'later') {
        this.claimedAt = Date.now();
        return found;
      }
      await unlessAborted(pause(BETWEEN_LOOKS), this.callOff);
    }
  }

  private async lookDespiteLosses(): Promise<Copy | 'later' | undefined> {
    const { callOff, engine } = this;
    if (this.breaksConnection) return undefined;
    const look = () => unlessAborted(this.look(), callOff);
    try {
      return await despiteLosses(engine.server, look, false, callOff);
    } catch (error) {
      if (!(error instanceof ConnectionLost)) throw error;
      engine.log.write('A scheduled draft cannot be looked up without losing the line', error);
      this.breaksConnection = true;
      return undefined;
    }
  }

  async beforeLetter(isFirst: boolean): Promise<void> {
    // What somebody has got is to reach the others too, whatever has become of the draft since.
    if (!isFirst) return;
    if (Math.abs(Date.now() - this.claimedAt) > CLAIM_IS_FRESH) await this.claimAgain();
    if (this.isHandedOver) return;
    // Another device may have just put a copy in its place that says that the draft stays.
    if (!(await this.handOver())) {
      await this.claimAgain();
      await this.handOver();
    }
    this.isHandedOver = true;
  }

  /** False when the claimed copy is no longer the newest. */
  private async handOver(): Promise<boolean> {
    let isNewest = true;
    await this.mark(async (open, uid) => {
      const isThere = (await open.currentFlags(uid)) !== undefined;
      isNewest = isThere && (await open.uidsOfMessageId(this.draft.hMsgId)).at(-1) === uid;
      if (isNewest) await open.addFlags([uid], this.keywords(HANDS_OVER));
    });
    return isNewest;
  }

  /** Nobody has got it, and the next try may be far off: another computer may be luckier. */
  async giveBack(): Promise<void> {
    await this.markSoon((open, uid) => open.removeFlags([uid], this.keywords(SENDS, HANDS_OVER)));
    this.ours = undefined;
    this.isHandedOver = false;
    this.claimedAt = -Infinity;
  }

  /**
   * It has left. The others must hear of that before this computer is switched off; the copy itself is
   * removed with the rest of what the draft leaves behind.
   */
  async end(): Promise<void> {
    const { drafts, folders } = this.engine;
    // There the mark would leave it among all mail for good, as if it had not left.
    if (folders.areLabels) return;
    // Else it says something of its own, and stays.
    const isToGo = this.ours && drafts.isRemoved(this.draft.hMsgId, this.ours.copy.digest);
    if (isToGo) await this.markSoon((open, uid) => open.addFlags([uid], ['\\Deleted']));
  }

  private keywords(...matters: readonly string[]): string[] {
    return matters.map(matter => keywordFor(matter, this.engine.state));
  }

  private async markSoon(work: MarkCopy): Promise<void> {
    if (!this.engine.server.isUp) return;
    await Promise.race([this.mark(work), pause(LONGEST_MARKING, undefined, { ref: false })]);
  }

  /** The copy that we have claimed, if there is one. */
  private async mark(work: MarkCopy): Promise<void> {
    const { ours } = this;
    const { log, server } = this.engine;
    if (!ours) return;
    try {
      await server.use('task', session =>
        session.inFolder(ours.path, async open => {
          // Numbered anew, another draft would be meant.
          if (open.uidValidity === ours.uidValidity) await work(open, ours.copy.uid);
        }),
      );
    } catch (error) {
      log.write('A scheduled draft could not be marked', error);
    }
  }

  private async look(): Promise<Copy | 'later' | undefined> {
    const { draft, engine } = this;
    try {
      // Before the claim, which is to be fresh when the message leaves.
      const left = await findLeftSince(engine, draft, this.decided);
      const found = await this.claimNewest();
      if (!found) {
        await requireStanding(engine, draft, this.decided);
        return undefined;
      }
      const { copy, claim } = found;
      if (!claim) return 'later';
      if (claim.holder !== 'another computer') {
        if (left !== 'nothing') throw new NotFromHere(sentElsewhere(left));
        return copy;
      }
      await requireUnsent(engine, draft, this.decided);
      if (!this.hasWaitedFor(claim.keyword)) return 'later';
      await this.takeFrom(claim.keyword, copy);
      return await this.look();
    } catch (error) {
      // Until the server has been asked, nobody knows whether the draft has been sent.
      if (error instanceof NotFromHere || error instanceof ConnectionLost) throw error;
      // A message that never leaves would be worse than one that comes twice.
      engine.log.write('A scheduled draft could not be looked up', error);
      return undefined;
    }
  }

  private claimNewest() {
    return this.amongDrafts(async open => {
      const copy = (await copiesIn(open, this.draft.hMsgId)).at(-1);
      if (!copy) return undefined;
      const { planned } = this.decided;
      if (planned && isDecidedElsewhere(this.engine, copy.plannedSending, planned)) {
        throw new NotFromHere({ is: 'decided anew', decision: copy.plannedSending });
      }
      // What was written here while there was no line would leave, and the newer words of a telephone stay behind.
      const isUntold = this.engine.drafts.get(this.draft.hMsgId) !== undefined;
      if (isUntold && (await isWrittenOnElsewhere(this.engine, open, copy.uid, this.draft))) {
        throw new NotFromHere({ is: 'gone', replacedBy: [] });
      }
      const claim = await claimMessage(open, copy.uid, SENDS, this.engine.state);
      if (claim?.holder === 'us') {
        this.ours = { path: open.path, uidValidity: open.uidValidity, copy };
      }
      return { copy, claim };
    });
  }

  /** Anew for each computer that takes over. */
  private hasWaitedFor(keyword: string): boolean {
    if (this.other?.keyword !== keyword) this.other = { keyword, since: Date.now() };
    return Math.abs(Date.now() - this.other.since) > LONGEST_CLAIM;
  }

  private async takeFrom(keyword: string, { uid }: Copy): Promise<void> {
    await this.amongDrafts(async open => {
      const flags = (await open.currentFlags(uid))?.flags ?? new Set();
      const handedOver = keywordsFor(HANDS_OVER, flags);
      const isInDoubt = handedOver.length > 0;
      // A third computer must not send it either. Here it can leave once the person has decided.
      if (isInDoubt) await open.addFlags([uid], this.keywords(SENDS, HANDS_OVER));
      await open.removeFlags([uid], [keyword, ...handedOver]);
      if (isInDoubt) throw new NotFromHere({ is: 'in doubt' });
    });
  }

  private amongDrafts<T>(work: (open: OpenFolder) => Promise<T>): Promise<T> {
    const { folders, server } = this.engine;
    const folder = folders.withRole('drafts');
    if (!folder) throw new Error('The account has no folder for drafts');
    return server.use('task', session => session.inFolder(folder.path, work));
  }
}
