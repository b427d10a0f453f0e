import {
  Actions,
  DraftStore,
  SendActionsStore,
  SendSchedules,
  SyncbackMetadataTask,
  tellOfUndelivered,
  type DatabaseStore,
  type Message,
} from 'quenby-exports';
import { PLUGIN_ID, isServerScheduled, usesServerScheduledSend } from './send-later-metadata';

const LATE_KEYS_MS = 200;

type Change = Parameters<Parameters<typeof DatabaseStore.listen>[0]>[0];

/** Sends the drafts whose moment has come. Only the main window does that, so that each goes once. */
export function handleMetadataExpiration({ type, objectClass, objects }: Change): void {
  if (type !== 'metadata-expiration' || objectClass !== 'Message') return;
  for (const message of objects as readonly Message[]) {
    const { sendFailed, error = '' } = SendSchedules.scheduleOf(message) ?? {};
    // Its draft is gone, and with it every other place where the person might see that it did not leave.
    if (sendFailed) tellOfUndelivered(message.subject, { key: 'send-failed', debuginfo: error });
    else if (!usesServerScheduledSend()) {
      sendIfDue(message).catch(reason => AppEnv.reportError(reason));
    }
  }
}

async function sendIfDue(message: Message): Promise<void> {
  const schedule = SendSchedules.scheduleOf(message);
  if (!SendSchedules.isDue(schedule)) return;
  if (isServerScheduled(schedule)) return explain(message, 'the hosted service sends it');
  if (!message.draft) {
    explain(message, 'it has left in another way');
    const value = { ...SendSchedules.NOT_SCHEDULED };
    Actions.queueTask(
      SyncbackMetadataTask.forSaving({ model: message, pluginId: PLUGIN_ID, value }),
    );
    return;
  }
  // Two devices would send it, and neither could know that it has been put off on the other.
  if (schedule?.setBy) return explain(message, 'another device sends it');
  const { headerMessageId } = message;
  // Nobody can write in what may still be taken back.
  if (SendSchedules.isHeld(schedule)) await lateKeysAreHeard();
  else await DraftStore.whenLeftAlone(message);
  const session = await DraftStore.sessionForClientId(headerMessageId);
  const draft = session.draft();
  const current = draft && SendSchedules.scheduleOf(draft);
  if (!SendSchedules.isDue(current) || current?.setBy) {
    return explain(message, 'it was deleted, taken back or put off meanwhile');
  }
  // The package that added the wanted way may be switched off by now, and the message must leave.
  const action =
    SendActionsStore.sendActionForKey(schedule?.actionKey ?? '') ??
    SendActionsStore.DefaultSendAction;
  // The store ends the schedule when the message is on its way, and not before.
  Actions.sendDraft(headerMessageId, { actionKey: action.configKey, delay: 0 });
}

/** Where the computer was busy, somebody may have pressed "Undo" in time, and nobody here knows of it yet. */
function lateKeysAreHeard(): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, LATE_KEYS_MS));
}

/** For whoever wonders why mail did not leave when its moment came. */
function explain({ id }: Message, reason: string): void {
  console.info(`[send-later] Message ${id} is not sent from here: ${reason}`);
}
