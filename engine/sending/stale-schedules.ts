import { NOT_SCHEDULED, SEND_LATER } from '../../app/src/flux/models/send-schedule';
import { showDraft } from '../drafts/draft-row';
import { keepApart } from '../drafts/late-text';
import type { StoredDraft } from '../drafts/stored-drafts';
import type { Engine } from '../engine';
import { plannedSendingOf } from './announced-sending';
import type { DecidedDraft } from './decided-draft';
import { tellOfLoss } from './lost-drafts';
import { keepAsNew } from './other-computers';
import { requireStanding } from './still-stands';
import { NotFromHere } from './verdict';

/**
 * For a draft that is to leave by itself and is gone from the server when it comes there from here. Whoever has set its
 * moment in a window that was still open did not know what another device had made of it: the former words would
 * leave, beside the new draft. The person hears of it at once, as after "Send", and may set the moment once more.
 * Returns false when it is to leave all the same. Otherwise what is left of it here comes to the server by itself.
 */
export async function endIfStale(
  engine: Engine,
  stored: StoredDraft,
  decided: DecidedDraft,
): Promise<boolean> {
  const { draft } = stored;
  try {
    await requireStanding(engine, draft, decided);
    engine.drafts.forgetLost(draft.hMsgId);
    return false;
  } catch (error) {
    if (!(error instanceof NotFromHere)) throw error;
    if (error.verdict.is !== 'dealt with') endSchedule(engine, stored, error);
    return true;
  }
}

/** Other words have taken the place of those that were to leave. They stay, the draft does too, and the person is told. */
export function endSchedule(
  engine: Engine,
  stored: StoredDraft,
  { verdict, message } = new NotFromHere({ is: 'gone', replacedBy: [] }),
): void {
  const { drafts, metadata, sentMail, store } = engine;
  const { hMsgId } = stored.draft;
  // Written on or decided anew meanwhile, it comes here once more. What is leaving by now finds out the same.
  if (drafts.get(hMsgId)?.savedAt !== stored.savedAt || sentMail.underWay.has(hMsgId)) return;
  // Many servers drop a second message under the Message-ID of one that was sent.
  const isSent = verdict.is === 'sent with less';
  const kept = isSent ? keepApart(engine, stored.draft, Date.now()) : stored;
  if (!kept) return;
  const v = (plannedSendingOf(engine, kept.id)?.version ?? 0) + 1;
  const value = { ...NOT_SCHEDULED, sendFailed: true, error: message };
  metadata.save({ class: 'Message', owner: kept.id }, { pluginId: SEND_LATER, v, value });
  if (isSent) store.change('now', change => showDraft(change, engine, kept));
  else keepAsNew(engine, stored.draft);
  tellOfLoss(engine, store.message(kept.id)!, message);
  void engine.findMoved();
}
