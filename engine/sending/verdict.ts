import { KeyedError } from '../error-keys';
import type { PlannedSending } from '../message';
import { NOBODY_KNOWS } from './deliveries';

/** How much of a draft a message says. "nothing": there is none, or its folder can't be opened. */
export type Said = 'all' | 'less' | 'nothing';

/** What other devices have left of a draft that is about to leave. What was not looked up yet is missing. */
export interface Findings {
  /**
   * "gone before": somebody has sent it although it was gone by then. "unknown": a folder can't be opened, or nobody
   * knows where it lay.
   */
  readonly draft?: 'there' | 'gone' | 'gone before' | 'unknown';
  /** Among sent mail. */
  readonly sent?: Said;
  /** The numbers of drafts that may have taken its place, as many programs save one under another Message-ID. */
  readonly replacedBy?: readonly number[];
  /** Among sent mail under another Message-ID. */
  readonly sentAnew?: Said;
  /** In the trash. */
  readonly thrownAway?: Said;
}

/** Why a draft is not sent from here. */
export type Verdict =
  /** The person has sent it on another device, or thrown it away: there is nothing left to do or to tell. */
  | { readonly is: 'dealt with' }
  /** It was sent on another device, and says something here that it did not say there. */
  | { readonly is: 'sent with less' }
  /** Deleted or replaced on another device. Nobody knows whether the person still wants it to leave. */
  | { readonly is: 'gone'; readonly replacedBy: readonly number[] }
  /** Another device has put off its moment, or decided that it does not leave by itself. */
  | { readonly is: 'decided anew'; readonly decision: PlannedSending }
  /** Another computer has vanished while it was handing it over. */
  | { readonly is: 'in doubt' };

/** "open": there is more to look up. "lost": that was all, and nothing is left of the draft. */
export function verdictOn(found: Findings): Verdict | 'stands' | 'lost' | 'open' {
  const { draft, sent, replacedBy, sentAnew, thrownAway } = found;
  if (!draft || !sent) return 'open';
  // With its draft still there it may have reached some people only.
  if (sent !== 'nothing') return sentElsewhere(draft === 'there' ? 'less' : sent);
  if (draft === 'there' || draft === 'unknown') return 'stands';
  // Before what was sent: a short answer may have gone to the same people under the same subject.
  if (!replacedBy) return 'open';
  if (replacedBy.length > 0) return { is: 'gone', replacedBy };
  if (!sentAnew) return 'open';
  if (sentAnew !== 'nothing') return sentElsewhere(sentAnew);
  // Whoever sends it after that does want it to leave.
  if (draft === 'gone before') return 'stands';
  if (!thrownAway) return 'open';
  if (thrownAway === 'nothing') return 'lost';
  return thrownAway === 'all' ? { is: 'dealt with' } : { is: 'gone', replacedBy };
}

export function sentElsewhere(said: 'all' | 'less'): Verdict {
  return { is: said === 'all' ? 'dealt with' : 'sent with less' };
}

/** What the person reads, where there is something to tell. */
const REASONS: Readonly<Record<Verdict['is'], string>> = {
  'dealt with': 'Sent or deleted on another computer',
  'sent with less': 'ErrorSentElsewhere',
  gone: 'ErrorDraftGone',
  'decided anew': 'Another device has decided anew when it leaves',
  'in doubt': NOBODY_KNOWS,
};

/** The draft is not to be sent from here. */
export class NotFromHere extends KeyedError {
  constructor(readonly verdict: Verdict) {
    super('send-failed', REASONS[verdict.is]);
  }
}

/** Another device has put other words in the place of those that were about to leave. Now these are to leave. */
export class WrittenAnew extends Error {
  constructor() {
    super('Written on another device while it was about to leave');
  }
}
