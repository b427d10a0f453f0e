import { Actions } from '../../flux/actions';
import { WAITS_FOR_ENGINE } from '../../flux/drovan/stored-draft-saves';
import type { Category } from '../../flux/models/category';
import type { ClientMessage } from '../../flux/models/engine-protocol';
import { Message } from '../../flux/models/message';
import type { Model, ModelClass } from '../../flux/models/model';
import { Thread } from '../../flux/models/thread';
import type { ModelJSON } from '../../flux/models/utils/model-json';
import { AccountStore } from '../../flux/stores/account-store';
import { isWaitingFile } from '../../flux/stores/attachments/waiting-files';
import { DatabaseChangeRecord } from '../../flux/stores/database-change-record';
import { DatabaseStore } from '../../flux/stores/database-store';
import { OnlineStatusStore } from '../../flux/stores/online-status-store';
import { TaskQueue } from '../../flux/stores/task-queue';
import { ChangeUnreadTask } from '../../flux/tasks/change-unread-task';
import { DestroyDraftTask } from '../../flux/tasks/destroy-draft-task';
import { SendDraftTask } from '../../flux/tasks/send-draft-task';
import { SyncbackDraftTask } from '../../flux/tasks/syncback-draft-task';
import { SyncbackMetadataTask } from '../../flux/tasks/syncback-metadata-task';
import { Task } from '../../flux/tasks/task';
import { localized } from '../../intl';
import { ipcBridge } from '../../platform/ipc';
import { DatabaseObjectRegistry } from '../../registries/database-object-registry';
import { deliver, mayLeave, ServiceFull, TaskRefused } from './deliver-message';
import { areDiscarded, forgetDiscards, keepReturned, noteDiscards } from './discarded-drafts';
import {
  awaitWordOf,
  isLastSave,
  isUndelivered,
  noteDelivery,
  noteDeparture,
  noteFailure,
  noteSave,
} from './local-drafts';
import { noteArrival, repeatDiscards, repeatSavesLater } from './repeated-saves';
import { applyDraft, dropSetAside } from './replica-writer';
import { isWriting, saveWriting } from './written-tasks';

const BEFORE_REPORT_MS = 500;
/** Until somebody may have made room on the service's disk. */
const WHILE_FULL_MS = 30_000;

let hasStarted = false;
/** Failures that the person is about to be told of, all at once. */
const untold: unknown[] = [];
/** The Message-IDs of drafts with files that the service does not have yet. */
const awaitFiles = new Set<string>();

/** Hands what the person does to the hosted service, which has the account's sync engine. */
export function startBrowserTaskBridge(): void {
  if (hasStarted) return;
  hasStarted = true;
  Actions.queueTask.listen(queue);
  Actions.queueTasks.listen(tasks => tasks?.forEach(queue));
  Actions.cancelTask.listen(cancel);
  Actions.fetchBodies.listen(fetchBodies);
  Actions.lookAtFolders.listen(lookAtFolders);
  AppEnv.onBeforeUnload(mayLeave);
  for (const wish of ['run-calendar-sync', 'run-contact-sync']) {
    ipcBridge.on(wish, () => {
      for (const { id } of AccountStore.accounts()) {
        requestCalendarSync(id).catch(error => console.warn('[task-bridge] sync failed:', error));
      }
    });
  }
}

export async function requestCalendarSync(accountId: string): Promise<void> {
  if (accountId) await deliver(accountId, { type: 'sync-calendar' });
}

function lookAtFolders(folders: readonly Category[]): void {
  for (const accountId of new Set(folders.map(folder => folder.accountId))) {
    const ids = folders.filter(folder => folder.accountId === accountId).map(({ id }) => id);
    // The next one comes in a moment.
    const options = { isWanted: () => false };
    deliver(accountId, { type: 'look-at-folders', ids }, options).catch(() => {});
  }
}

function queue(task: Task): void {
  if (!DatabaseObjectRegistry.isInRegistry(task.constructor.name)) {
    throw new Error('queueTask: Task must be registered with the DatabaseObjectRegistry');
  }
  if (!task.id) throw new Error('queueTask: Task must have an ID');
  if (!task.accountId) throw new Error('queueTask: Task must have an accountId');
  task.willBeQueued();
  task.status = Task.Status.Local;
  if (task instanceof SyncbackMetadataTask) void takeBackSchedule(task);
  if (task instanceof SyncbackDraftTask) return void saveDraft(task);
  if (task instanceof DestroyDraftTask) return void discardDrafts(task);
  if (isWriting(task)) return void saveForm(task);
  // Its draft brings the schedule along, and must not leave without the files.
  if (task instanceof SyncbackMetadataTask && awaitFiles.has(task.modelHeaderMessageId!)) return;
  const isWithDraft = () =>
    task instanceof SyncbackMetadataTask && isUndelivered(task.modelHeaderMessageId);
  const wasWithDraft = isWithDraft();
  const files = task instanceof SendDraftTask ? task.draft.files : [];
  const arrival = deliver(task.accountId, messageFor(task), { files });
  if (task instanceof SendDraftTask) noteDeparture(task.headerMessageId, arrival);
  arrival.catch(error => {
    // Told of a failure, the person would send the message a second time.
    if (!wasWithDraft && !isWithDraft()) reportUndelivered(task, error);
  });
}

const queueing = (task: ModelJSON): ClientMessage => ({ type: 'queue-task', task });
const messageFor = (task: Task): ClientMessage => queueing(task.toJSON());

/** The replica keeps the draft, and has it saved once the service is there again. */
async function saveDraft(task: SyncbackDraftTask): Promise<void> {
  const webDb = DatabaseStore._webDb!;
  const noted = Promise.all([noteSave(webDb, task), keepReturned(webDb, task)]);
  // As it is now: whoever writes on also changes the text that the task refers to.
  const save = task.toJSON();
  awaitWordOf(task, save['draft'] as ModelJSON);
  const { headerMessageId } = task;
  const files = [...task.draft.files];
  if (files.some(isWaitingFile)) awaitFiles.add(headerMessageId);
  try {
    await deliver(task.accountId, queueing(save), {
      files,
      onFailure() {
        const isLast = isLastSave(task);
        if (isLast) noteFailure(task);
        // An older draft would take back what the person has changed since.
        tellThatDraftWaits(isLast ? save : { ...save, draft: null });
      },
      isWanted: () => isLastSave(task),
    });
    await noted;
    if (isLastSave(task)) awaitFiles.delete(headerMessageId);
    await noteDelivery(webDb, task);
    await dropSetAside(webDb, task);
    noteArrival(task.accountId);
    await repeatDiscards(webDb);
  } catch (error) {
    console.error(`[task-bridge] could not deliver ${task.constructor.name}:`, error);
    repeatSavesLater(webDb, task.accountId);
  }
}

/** Its form is closed by now: nobody could save it once more. */
async function saveForm(task: Task): Promise<void> {
  const webDb = DatabaseStore._webDb!;
  try {
    await saveWriting(webDb, task);
    noteArrival(task.accountId);
  } catch (error) {
    console.error(`[task-bridge] could not deliver ${task.constructor.name}:`, error);
    repeatSavesLater(webDb, task.accountId);
  }
}

/** They go in any case, however long that takes. */
async function discardDrafts(task: DestroyDraftTask): Promise<void> {
  const webDb = DatabaseStore._webDb!;
  const { accountId } = task;
  const noted = noteDiscards(webDb, task);
  try {
    await deliver(accountId, messageFor(task), { isWanted: () => areDiscarded(task) });
    await noted;
    await forgetDiscards(webDb, task);
  } catch (error) {
    console.error(`[task-bridge] could not deliver ${task.constructor.name}:`, error);
    // For example since the mailbox is no longer the person's.
    if (error instanceof TaskRefused) await forgetDiscards(webDb, task);
    else repeatSavesLater(webDb, accountId);
  }
}

/**
 * A draft that the service does not have yet brings its schedule along. Without this it would leave as soon
 * as the service is there again, although the person has taken it back.
 */
async function takeBackSchedule(task: SyncbackMetadataTask): Promise<void> {
  const { accountId, modelHeaderMessageId: headerMessageId, pluginId, value } = task;
  if (value?.expiration || !headerMessageId || !isUndelivered(headerMessageId)) return;
  const draft = await DatabaseStore.findBy(Message, {
    accountId,
    headerMessageId,
    draft: true,
  }).include(Message.attributes.body);
  if (!draft) return;
  draft.directlyAttachMetadata(pluginId, value);
  queue(new SyncbackDraftTask({ draft }));
  await applyDraft(DatabaseStore._webDb!, draft.toJSON());
}

/** Whoever has saved it waits for the end of the task. */
function tellThatDraftWaits(save: ModelJSON): void {
  const json = { ...save, status: Task.Status.Complete, error: { key: WAITS_FOR_ENGINE } };
  const delta = { type: 'persist', modelClass: 'Task', modelJSONs: [json] } as const;
  DatabaseStore.trigger(DatabaseChangeRecord.fromDelta(delta));
}

function cancel(taskOrId: Task | string): void {
  const task =
    typeof taskOrId === 'string' ? TaskQueue.queue().find(({ id }) => id === taskOrId) : taskOrId;
  if (!task?.accountId) return;
  deliver(task.accountId, { type: 'cancel-task', taskId: task.id }).catch(({ message }) =>
    console.warn('[task-bridge] cancel-task failed:', message),
  );
}

function fetchBodies(messages: readonly Message[]): void {
  const idsByAccount = new Map<string, string[]>();
  for (const message of messages) {
    if (!message?.accountId || !message.id) continue;
    const ids = idsByAccount.get(message.accountId) ?? [];
    idsByAccount.set(message.accountId, [...ids, message.id]);
  }
  for (const [accountId, ids] of idsByAccount) {
    const request = { type: 'need-bodies', ids } as const;
    deliver(accountId, request).catch(({ message }) => {
      console.warn('[task-bridge] need-bodies failed:', message);
      void deliverWhenOnline(accountId, request);
    });
  }
}

/** For what reading takes: the person may have the open message before them still, without its text. */
async function deliverWhenOnline(accountId: string, message: ClientMessage): Promise<void> {
  await accountIsOnline(accountId);
  try {
    await deliver(accountId, message);
  } catch (error) {
    console.warn(`[task-bridge] ${message.type} failed again:`, error);
    if (error instanceof ServiceFull) {
      setTimeout(() => void deliverWhenOnline(accountId, message), WHILE_FULL_MS);
    }
  }
}

function accountIsOnline(accountId: string): Promise<void> {
  return new Promise(resolve => {
    const check = () => {
      if (!OnlineStatusStore.isAccountOnline(accountId)) return;
      stopListening();
      resolve();
    };
    const stopListening = OnlineStatusStore.listen(check);
    check();
  });
}

function reportUndelivered(task: Task, error: unknown): void {
  console.error(`[task-bridge] could not deliver ${task.constructor.name}:`, error);
  // Who only reads has asked for nothing, and would get a dialog for each message.
  if (task instanceof ChangeUnreadTask && task.source === 'Thread Selected') {
    return void deliverWhenOnline(task.accountId, messageFor(task));
  }
  void showAgain(task);
  try {
    const debuginfo =
      error instanceof ServiceFull ? error.message : localized('Could not reach the mail server.');
    task.onError({ key: 'send-failed', debuginfo });
  } catch (fault) {
    console.error('[task-bridge] onError threw:', fault);
  }
  // The composer says it where the message was written.
  if (task instanceof SendDraftTask) return;
  untold.push(error);
  if (untold.length === 1) setTimeout(report, BEFORE_REPORT_MS);
}

function report(): void {
  const failures = untold.splice(0);
  const count = failures.length;
  const noRoom = failures.find(error => error instanceof ServiceFull);
  void AppEnv.showErrorDialog({
    title: localized('Action failed'),
    message:
      noRoom?.message ??
      (count > 1
        ? localized(
            'Quenby could not reach the mail server to perform %@ actions. Check your connection and try again.',
            count,
          )
        : localized(
            'Quenby could not reach the mail server to perform this action. Check your connection and try again.',
          )),
  });
}

/** Lists have dropped what the task was to move. */
async function showAgain(task: Task): Promise<void> {
  const { threadIds = [], messageIds = [] } = task as {
    readonly threadIds?: readonly string[];
    readonly messageIds?: readonly string[];
  };
  await Promise.all([tellAsStored(Thread, threadIds), tellAsStored(Message, messageIds)]);
}

async function tellAsStored<M extends Model>(klass: ModelClass<M>, ids: readonly string[]) {
  if (ids.length === 0) return;
  const objects = await DatabaseStore.modelify(klass, ids);
  DatabaseStore.trigger(
    new DatabaseChangeRecord({
      type: 'persist',
      objectClass: klass.name,
      objects,
      objectsRawJSON: [],
    }),
  );
}
