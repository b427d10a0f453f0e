import { appBridge } from '../../../platform/app-bridge';
import { tellApplication, type DepartingMail } from '../../../platform/application-requests';
import { ipcBridge } from '../../../platform/ipc';
import { Actions } from '../../actions';
import { Message } from '../../models/message';
import { SEND_LATER, isHeld, scheduleOf } from '../../models/send-schedule';
import { EventRSVPTask } from '../../tasks/event-rsvp-task';
import { MeetingChangeTask } from '../../tasks/meeting-change-task';
import { SendDraftTask } from '../../tasks/send-draft-task';
import { SendEventInviteTask } from '../../tasks/send-event-invite-task';
import { SyncbackDraftTask } from '../../tasks/syncback-draft-task';
import { SyncbackMetadataTask } from '../../tasks/syncback-metadata-task';
import type { Task } from '../../tasks/task';
import { AccountStore } from '../account-store';
import { DatabaseStore } from '../database-store';
import type { DraftEditingSession } from '../draft-editing-session';
import { OnlineStatusStore } from '../online-status-store';
import { TaskQueue } from '../task-queue';
import { sendingNow } from './draft-sender';
import * as OpenSessions from './open-sessions';

const INTERVAL_MS = 500;
const FROM_OTHER_WINDOWS_MS = 200;
const LONGEST_SAVE_MS = 1000;
const BETWEEN_LOOKS_MS = 20;
/** A calendar's server may be away for days, and nobody wants to wait for it each time they quit. */
const LONGEST_WAIT_FOR_CALENDAR_MS = 10 * 60_000;

/** The main process asks whether the program may end: after its last window, and when the person quits. */
export function answerAboutDepartingMail(): void {
  const reportError = (error: unknown) => AppEnv.reportError(error);
  ipcBridge.on('report-when-mail-has-left', () => {
    allMailHasLeft(() => tellApplication('application:mail-is-leaving'))
      .then(() => tellApplication('application:mail-has-left'))
      .catch(reportError);
  });
  ipcBridge.on('report-departing-mail', (_event, isLoggingOut: boolean) => {
    departingMail(isLoggingOut)
      .then(mail => tellApplication('application:departing-mail', mail))
      .catch(reportError);
  });
  ipcBridge.on('send-held-mail', () => void sendHeldMail().catch(reportError));
}

/** For somebody who logs out: they take nothing back any more, and not every desktop waits for a whole minute. */
export async function sendHeldMail(): Promise<void> {
  await Promise.allSettled(sendingNow());
  const expiration = Math.floor(Date.now() / 1000);
  for (const model of await heldMessages()) {
    const schedule = scheduleOf(model);
    // Others send these.
    if (schedule?.setBy || schedule?.serverScheduled) continue;
    const value = { ...schedule, expiration };
    Actions.queueTask(SyncbackMetadataTask.forSaving({ model, pluginId: SEND_LATER, value }));
  }
}

/**
 * Resolves when all mail that the person has sent is out of this computer.
 *
 * @param onLeaving called at each look that finds some which is being sent
 */
export async function allMailHasLeft(onLeaving: () => void): Promise<void> {
  // Where its schedule ends and its delivery begins, a message can be overlooked once.
  for (let looksInVain = 0; looksInVain < 2;) {
    // Before each look, not after it: meanwhile somebody may come back, and send more.
    await new Promise(resolve => setTimeout(resolve, INTERVAL_MS));
    // Of a message that was sent a moment ago, only its draft may be known so far.
    const isHere = (await departingAccounts()).length > 0 || hasUnsavedDrafts();
    looksInVain = isHere ? 0 : looksInVain + 1;
    // Tasks come to an end. What can still be taken back is over soon anyway.
    if (TaskQueue.queue().some(task => sendsMail(task) && canSend(task.accountId))) onLeaving();
  }
}

/**
 * What has become of the mail that the person has sent, for somebody who cannot wait long for an answer.
 *
 * @param isLoggingOut nobody can be told of mail that is held up, and the other is not to stay for its sake
 */
export async function departingMail(isLoggingOut = false): Promise<DepartingMail> {
  if (await wouldLoseDrafts()) return 'unsaved';
  const accountIds = await departingAccounts();
  if (accountIds.length === 0) return sendingNow().length > 0 ? 'leaving' : 'none';
  const isLeaving = isLoggingOut ? accountIds.some(canSend) : accountIds.every(canSend);
  return isLeaving ? 'leaving' : 'held-up';
}

/** An account that its server refuses has no engine, and is not offline either. */
function canSend(accountId: string): boolean {
  const isRefused = AccountStore.accountForId(accountId)?.hasSyncStateError() ?? true;
  return (
    !isRefused && OnlineStatusStore.isAccountOnline(accountId) && OnlineStatusStore.hasRoomOnDisk()
  );
}

/** All windows have just been asked to save theirs. Where there is room, that is a matter of moments. */
async function wouldLoseDrafts(): Promise<boolean> {
  const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds));
  if (appBridge.getOpenWindowCount() > 1) await pause(FROM_OTHER_WINDOWS_MS);
  const end = performance.now() + LONGEST_SAVE_MS;
  while (hasUnsavedDrafts() && performance.now() < end) {
    if (!OnlineStatusStore.hasRoomOnDisk()) return true;
    await pause(BETWEEN_LOOKS_MS);
  }
  return false;
}

/** What was typed or sent a moment ago below a conversation is not on its way to an engine yet. */
function hasUnsavedDrafts(): boolean {
  const isUnsaved = ({ changes }: DraftEditingSession) => changes.isDirty() || changes.isSaving();
  return (
    sendingNow().length > 0 ||
    AppEnv.drovanBridge.hasUnsavedDrafts() ||
    OpenSessions.all().some(isUnsaved)
  );
}

/** The accounts by which mail is about to be sent. */
async function departingAccounts(): Promise<readonly string[]> {
  const unanswered = AppEnv.drovanBridge.unansweredTasks();
  const departing = [
    ...[...unanswered, ...TaskQueue.queue()].filter(sendsMail),
    ...unanswered.filter(holdsMail),
    ...(await heldMessages()),
  ];
  return departing.map(({ accountId }) => accountId);
}

/** What can still be taken back. */
async function heldMessages(): Promise<readonly Message[]> {
  const { draft, pluginMetadata } = Message.attributes;
  const planned = await DatabaseStore.findAll<Message>(Message, [
    draft.equal(true),
    pluginMetadata.contains(SEND_LATER),
  ]);
  return planned.filter(message => isHeld(scheduleOf(message)));
}

/** What can still be taken back, before the database has its draft. */
function holdsMail(task: Task): boolean {
  return task instanceof SyncbackDraftTask && isHeld(scheduleOf(task.draft));
}

/** Guests wait for the letters about a meeting as others do for messages. */
function sendsMail(task: Task): boolean {
  if (task instanceof MeetingChangeTask) {
    return (task.letters ?? []).length > 0 && !waitsForCalendar(task);
  }
  if (task instanceof EventRSVPTask) return !waitsForCalendar(task);
  return [SendDraftTask, SendEventInviteTask].some(kind => task instanceof kind);
}

/** Whether only its calendar's server can be what has kept it for so long. */
function waitsForCalendar({
  accountId,
  queuedAt = Date.now(),
}: MeetingChangeTask | EventRSVPTask): boolean {
  const isOld = Date.now() - queuedAt > LONGEST_WAIT_FOR_CALENDAR_MS;
  return isOld && OnlineStatusStore.isAccountOnline(accountId);
}
