import { copiesOf, draftNamed } from '../drafts/draft-row';
import type { DraftCopy } from '../drafts/stored-drafts';
import type { Engine } from '../engine';
import type { PlannedSending } from '../message';

/** A draft as the server had it when somebody decided that it was to leave. */
export interface DecidedDraft {
  /** Where it lay, as far as this computer knew. */
  readonly copies: readonly DraftCopy[];
  /** False for what somebody has sent although it was gone from the server by then. */
  readonly wasThere: boolean;
  /** All it says was there too: whoever has sent it or thrown it away had that, and may have changed it. */
  readonly wasWhole?: boolean;
  /** Unix milliseconds. */
  readonly at: number;
  /** By which it leaves, and not because somebody has just sent it. */
  readonly planned?: Pick<PlannedSending, 'moment' | 'version'>;
}

/**
 * Undefined when no other device can have seen the draft: what the server never had always leaves.
 *
 * @param before what was decided earlier, if it does not leave because somebody has just sent it
 */
export function decidedDraft(
  engine: Engine,
  headerMessageId: string,
  before?: Pick<DecidedDraft, 'at' | 'planned'>,
): DecidedDraft | undefined {
  const draft = draftNamed(engine.store, headerMessageId);
  if (!draft || !engine.places.digestOf(draft.id)) return undefined;
  const copies = copiesOf(engine, draft.id);
  if (!before) return { at: Date.now(), copies, wasThere: copies.length > 0 };
  // Nobody has seen it in the trash and sent it from there.
  const trash = engine.folders.withRole('trash')?.path;
  const others = copies.filter(({ path }) => path !== trash);
  const wasWhole = before.planned !== undefined && !engine.drafts.get(headerMessageId);
  return { ...before, copies: others, wasThere: true, wasWhole };
}
