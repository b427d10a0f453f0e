import {
  isHeld,
  isScheduled,
  NOT_SCHEDULED,
  SEND_LATER,
  storedSchedule,
  type StoredSchedule,
} from '../../app/src/flux/models/send-schedule';
import type { Engine } from '../engine';
import type { MailReader } from '../mail/mail-reader';
import type { MessageJSON, MetadataJSON } from '../model-json';
import { isReplaced } from './decided-draft';
import { requireStanding } from './still-stands';
import { NotFromHere } from './verdict';

/** In seconds. Whoever has saved a draft a moment ago may still be at it, and other devices are to hear of it first. */
const UNTIL_LEFT_ALONE = 6 * 60;
/** The client hears of nothing earlier. */
const AFTER_START = 15_000;

/** Whether a draft that is gone from the server was to leave from here by itself. */
export function wasToLeave({ draft, metadata }: MessageJSON): boolean {
  const schedule = storedSchedule(metadata);
  return draft && isScheduled(schedule) && !isHeld(schedule) && !schedule?.setBy;
}

/**
 * Finds out what has become of a draft that was to leave by itself. Without its row nobody would come back to
 * it, and the person would go on believing that it leaves.
 */
export async function followLostDraft(engine: Engine, draft: MessageJSON): Promise<void> {
  const { drafts, log, metadata } = engine;
  const owner = { class: 'Message', owner: draft.id } as const;
  // Thrown away before, and now the trash has been emptied.
  if (draft.folder.role === 'trash') return metadata.forget(owner);
  const setAt = metadata.setAt(owner, SEND_LATER) ?? 0;
  const copy = drafts.lastKnown(draft.id)?.copy;
  const copies = copy ? [copy] : [];
  const decided = { copies, wasThere: true, wasWhole: true, at: setAt * 1000 };
  try {
    await requireStanding(engine, { ...draft, body: '' }, decided);
  } catch (error) {
    if (!(error instanceof NotFromHere)) {
      log.write('Nobody knows what has become of a scheduled draft', error);
      return;
    }
    const schedule = storedSchedule(draft.metadata)!;
    const { verdict } = error;
    const isOver = verdict.is !== 'gone' || (await passOn(engine, verdict.replacedBy, schedule));
    metadata.forget(owner);
    engine.store.change('now', change => {
      const message = change.message(draft.id);
      if (message) change.saveMessage({ ...message, metadata: metadata.ofMessage(draft.id) });
    });
    if (!isOver) tellOfLoss(engine, draft);
  }
}

/** Those that are being followed, by the ids of their rows. That can take longer than the next look at the folders. */
const followed = new Set<string>();

/**
 * The same at Gmail, which keeps among all mail what another program has taken out of the drafts: there the row stays.
 * To be called once every folder has been looked at since `time`, in Unix milliseconds. Returns whether others have gone
 * later than that.
 */
export function followArchivedDrafts(engine: Engine, time: number): boolean {
  const { drafts, folders, metadata, sentMail, store } = engine;
  if (!folders.areLabels) return false;
  const archived = metadata
    .passed(Infinity)
    .filter(({ class: owned, pluginId }) => owned === 'Message' && pluginId === SEND_LATER)
    .flatMap(({ owner }) => store.message(owner) ?? [])
    .filter(message => wasToLeave(message) && isReplaced(engine, message.id))
    // What was written here since finds out by itself.
    .filter(({ hMsgId }) => !drafts.get(hMsgId) && !sentMail.underWay.has(hMsgId));
  const isLater = ({ id }: MessageJSON) => {
    const { noticedAt = 0 } = drafts.lastKnown(id) ?? {};
    // Lost in the future: the clock has been set back since.
    return noticedAt >= time && noticedAt <= Date.now();
  };
  for (const draft of archived.filter(draft => !isLater(draft) && !followed.has(draft.id))) {
    followed.add(draft.id);
    void followLostDraft(engine, draft).finally(() => followed.delete(draft.id));
  }
  return archived.some(isLater);
}

/**
 * Has the one draft leave that another program has put in the place of a scheduled one. False when there is none,
 * or more than one might be meant: what has left cannot be taken back.
 */
export async function passOn(
  engine: Engine,
  replacedBy: readonly number[],
  schedule: StoredSchedule,
): Promise<boolean> {
  const { drafts, folders, metadata, places, store } = engine;
  const folder = folders.withRole('drafts');
  const [uid, ...others] = replacedBy;
  if (!folder || uid === undefined || others.length > 0) return false;
  if (!places.at(folder.id, uid)) await engine.findMoved();
  const id = places.at(folder.id, uid)?.messageId;
  const known = id && scheduleItem(store, id);
  // Somebody has decided about that one already.
  if (!id || known) return false;
  const soonest = Math.floor(Date.now() / 1000) + UNTIL_LEFT_ALONE;
  const value = { ...schedule, expiration: Math.max(schedule.expiration ?? 0, soonest) };
  metadata.save({ class: 'Message', owner: id }, { pluginId: SEND_LATER, v: 1, value });
  drafts.oweWord(id, Date.now());
  store.change('now', change => {
    const message = change.message(id);
    if (message) change.saveMessage({ ...message, metadata: metadata.ofMessage(id) });
  });
  return true;
}

function scheduleItem(store: MailReader, id: string): MetadataJSON | undefined {
  return store.message(id)?.metadata.find(({ pluginId }) => pluginId === SEND_LATER);
}

/** Its moment counts as come, with the reason why nothing is sent. */
export function tellOfLoss({ store }: Engine, draft: MessageJSON, error = 'ErrorDraftGone'): void {
  const value = { ...NOT_SCHEDULED, sendFailed: true, error };
  const item = { pluginId: SEND_LATER, v: 0, value, __cls: 'PluginMetadata' } as const;
  const tell = () => store.tellExpired('Message', [{ ...draft, metadata: [item] }]);
  setTimeout(tell, Math.max(0, AFTER_START - process.uptime() * 1000)).unref();
}
