import { SEND_LATER, type StoredSchedule } from '../../app/src/flux/models/send-schedule';
import type { MetadataJSON, TaskJSON } from '../../engine/model-json';
import type { Schedules, ScheduledDraft } from './schedules';

/** "Undo" has to remain possible, by whatever clock. */
const SHORTEST_WAIT = 5;
/** Nobody waits longer for a message that can be taken back. */
const LONGEST_UNDO = 60;

interface DraftTask extends TaskJSON {
  readonly draft: { readonly hMsgId?: string; readonly metadata?: readonly MetadataJSON[] };
}

interface MetadataTask extends TaskJSON {
  readonly pluginId?: string;
  readonly modelHeaderMessageId?: string | null;
  readonly value?: StoredSchedule | null;
  readonly undoValue?: StoredSchedule | null;
}

/**
 * Notes when a message is to be sent, before the engine gets the task. A schedule comes twice, within
 * the draft and by itself, and in any order.
 */
export function takeInSchedule(schedules: Schedules, task: TaskJSON): TaskJSON {
  if (task.__cls === 'SyncbackDraftTask') return ofDraft(schedules, task as DraftTask);
  if (task.__cls !== 'SyncbackMetadataTask') return task;
  const { pluginId, modelHeaderMessageId, value, undoValue } = task as MetadataTask;
  if (pluginId !== SEND_LATER || !modelHeaderMessageId) return task;

  const draft = { mailboxId: task.aid, headerMessageId: modelHeaderMessageId };
  if (!value?.expiration) schedules.endAll(draft);
  const taken = value && takeIn(schedules, draft, value);
  return { ...task, value: taken, ...(undoValue && { undoValue: withoutCopy(undoValue) }) };
}

function ofDraft(schedules: Schedules, task: DraftTask): TaskJSON {
  const { hMsgId: headerMessageId, metadata } = task.draft ?? {};
  if (!headerMessageId || !metadata?.some(({ pluginId }) => pluginId === SEND_LATER)) return task;
  const draft = { mailboxId: task.aid, headerMessageId };
  const taken = metadata.map(item =>
    item.pluginId === SEND_LATER && item.value
      ? { ...item, value: takeIn(schedules, draft, item.value) }
      : item,
  );
  return { ...task, draft: { ...task.draft, metadata: taken } };
}

/** The value as the engine keeps it. */
function takeIn(
  schedules: Schedules,
  draft: ScheduledDraft,
  value: StoredSchedule,
): MetadataJSON['value'] {
  const { expiration: given, tracked } = value;
  if (!given || !value.serverScheduled) return withoutCopy(value);
  let schedule = schedules.find(draft, given);
  const standing = schedules.momentOf(draft);
  // Undone, moved or sent before this request has found its way.
  if (schedule?.isOver) return { ...withoutCopy(value), expiration: standing ?? null };
  if (!schedule) {
    const due = dueTime(value, given, standing !== undefined);
    schedules.add(draft, given, due);
    schedule = { given, due, isOver: false };
  }
  // It is as long as the message, and would travel with each change of the draft.
  if (tracked) schedules.keepTracked(draft, schedule.given, tracked);
  return { ...withoutCopy(value), expiration: schedule.due };
}

/** Clocks of clients go wrong. "Send now" moves a schedule that stands, and holds at once. */
function dueTime({ isUndoSend }: StoredSchedule, given: number, isMoved: boolean): number {
  const now = Math.floor(Date.now() / 1000);
  const due = isMoved ? given : Math.max(given, now + SHORTEST_WAIT);
  return isUndoSend ? Math.min(due, now + LONGEST_UNDO) : due;
}

function withoutCopy({ tracked: _, ...value }: StoredSchedule): MetadataJSON['value'] {
  return value;
}
