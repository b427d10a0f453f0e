import {
  Actions,
  Platform,
  SendSchedules,
  SyncbackMetadataTask,
  Tracking,
  localized,
  type DraftEditingSession,
} from 'quenby-exports';
import { PLUGIN_ID, usesServerScheduledSend } from './send-later-metadata';

type SendSchedule = SendSchedules.SendSchedule;

/** Has the draft leave at that time, and resolves when it will. The person may decide against it. */
export async function scheduleDraft(session: DraftEditingSession, date: Date): Promise<boolean> {
  if (!usesServerScheduledSend()) {
    await save(session, { expiration: date });
    return true;
  }
  // Whoever sends it there asks no more to whom the sender's address belongs.
  await session.ensureCorrectAccount();
  const schedule = { expiration: date, serverScheduled: true };
  if (!Tracking.draftHasTracking(session.draft())) {
    await publishServerSchedule(session, schedule);
    return true;
  }
  const copy = await Tracking.renderTrackedCopy(session.draft()!);
  if (!copy && !(await wantsItWithoutTracking())) return false;
  const values = copy?.metadata ?? {
    [Tracking.OPEN_TRACKING_ID]: null,
    [Tracking.LINK_TRACKING_ID]: null,
  };
  for (const [pluginId, value] of Object.entries(values)) {
    session.changes.addPluginMetadata(pluginId, value);
  }
  await publishServerSchedule(session, schedule, copy?.tracked);
  return true;
}

/** At once: a pause in writing may come too late for it. */
export async function unscheduleDraft(session: DraftEditingSession): Promise<void> {
  if (usesServerScheduledSend()) await publishServerSchedule(session, SendSchedules.NOT_SCHEDULED);
  else await save(session, SendSchedules.NOT_SCHEDULED);
}

/**
 * Tells the hosted service, which sends the draft.
 *
 * @param tracked only for the service: the draft does not keep it
 */
export async function publishServerSchedule(
  session: DraftEditingSession,
  schedule: SendSchedule,
  tracked?: SendSchedule['tracked'],
): Promise<void> {
  await save(session, schedule);
  const model = session.draft();
  if (!model) return;
  const value = { ...schedule, ...(tracked && { tracked }) };
  Actions.queueTask(SyncbackMetadataTask.forSaving({ model, pluginId: PLUGIN_ID, value }));
}

async function save({ changes }: DraftEditingSession, schedule: SendSchedule): Promise<void> {
  // An untouched draft would go away together with its window.
  changes.add({ pristine: false });
  changes.addPluginMetadata(PLUGIN_ID, schedule);
  await changes.commit();
}

async function wantsItWithoutTracking(): Promise<boolean> {
  const { response } = await Platform.dialogBridge.showMessageBox({
    type: 'question',
    message: localized(
      'This message is too large to schedule with read receipts and link tracking. Schedule it without them?',
    ),
    buttons: [localized('OK'), localized('Cancel')],
    cancelId: 1,
  });
  return response === 0;
}
