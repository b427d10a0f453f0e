import { SEND_LATER } from '../../app/src/flux/models/send-schedule';
import { copiesOf, draftNamed } from '../drafts/draft-row';
import type { DraftCopy, LostDraft, StoredDraft } from '../drafts/stored-drafts';
import type { Engine } from '../engine';
import type { PlannedSending } from '../message';

/** A draft as the server had it when somebody decided that it was to leave. */
export interface DecidedDraft {
  /** Where it lay, as far as this computer knew. */
  readonly copies: readonly DraftCopy[];
  /** False for what somebody has sent although it was gone from the server by then. */
  readonly wasThere: boolean;
  /**
   * The server's copy had every word of the draft. Whoever has sent it or thrown it away on another device had the
   * whole text before their eyes, and may have changed it on purpose.
   */
  readonly wasWhole?: boolean;
  /** Unix milliseconds. */
  readonly at: number;
  /** Since when others may have dealt with it, if that was before the decision. */
  readonly since?: number;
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
  const lost = before ? undefined : decidedAfterLoss(engine, headerMessageId);
  if (lost) return lost;
  const draft = draftNamed(engine.store, headerMessageId);
  if (!draft || !engine.places.digestOf(draft.id)) return undefined;
  const known = copiesOf(engine, draft.id);
  const copies = known.filter(copy => !isAmongAll(engine, copy));
  if (!before) {
    // Somebody may have found it there.
    return {
      at: Date.now(),
      copies: copies.length > 0 ? copies : known,
      wasThere: known.length > 0,
    };
  }
  const replaced = isReplaced(engine, draft.id) && engine.drafts.lastKnown(draft.id);
  const wasWhole = before.planned !== undefined && !engine.drafts.get(headerMessageId);
  return {
    ...before,
    copies: replaced ? [replaced.copy] : copiesToLeave(engine, draft.id),
    wasThere: true,
    wasWhole,
  };
}

/**
 * The same for one that another device has taken from the server. A window goes on showing it, and what that saves
 * looks like a new draft.
 */
export function decidedAfterLoss(
  engine: Engine,
  headerMessageId: string,
): DecidedDraft | undefined {
  const lost = lossOf(engine, headerMessageId);
  if (!lost) return undefined;
  return { at: Date.now(), since: lost.savedAt, copies: [lost.copy], wasThere: false };
}

/**
 * The same for one that is to leave by itself, and turns out to be gone from the server when it comes there from here.
 * Undefined when no server ever had it.
 */
export function decidedBySchedule(
  engine: Engine,
  { id, draft: { hMsgId } }: StoredDraft,
): DecidedDraft | undefined {
  const at = (engine.metadata.setAt({ class: 'Message', owner: id }, SEND_LATER) ?? 0) * 1000;
  const lost = lossOf(engine, hMsgId);
  if (lost) {
    const { copy, savedAt, noticedAt = 0 } = lost;
    // The moment was set at some time within that second, and nothing comes here from it sooner than one later.
    const wasThere = noticedAt >= at + 1000;
    return { at, since: Math.min(savedAt, at), copies: [copy], wasThere };
  }
  if (!engine.places.digestOf(id)) return undefined;
  // The person may have named another folder for drafts, and it lies in the former one.
  return { at, copies: copiesToLeave(engine, id), wasThere: true };
}

/** Undefined also while nobody here has noticed that it is gone. */
function lossOf(engine: Engine, headerMessageId: string): LostDraft | undefined {
  const { drafts, places, store } = engine;
  const row = draftNamed(store, headerMessageId);
  // With an empty digest it counts as new: the person has heard of the loss.
  const isGone =
    row &&
    places.digestOf(row.id) &&
    (places.of(row.id).length === 0 || isReplaced(engine, row.id));
  return drafts.lost(headerMessageId) ?? (isGone ? drafts.lastKnown(row.id) : undefined);
}

/** Gmail keeps under "All Mail" what another program has taken out of the drafts. */
export function isReplaced({ folders, places }: Engine, messageId: string): boolean {
  const known = places.of(messageId);
  return known.length > 0 && known.every(({ folderId }) => folders.get(folderId)?.role === 'all');
}

/** Nobody has seen it in the trash and sent it from there. */
function copiesToLeave(engine: Engine, messageId: string): readonly DraftCopy[] {
  const trash = engine.folders.withRole('trash')?.path;
  return copiesOf(engine, messageId).filter(
    copy => copy.path !== trash && !isAmongAll(engine, copy),
  );
}

/** There every draft lies as well, and stays when it is deleted: that says nothing of it. */
function isAmongAll({ folders }: Engine, { path }: DraftCopy): boolean {
  return folders.areLabels && folders.withRole('all')?.path === path;
}
