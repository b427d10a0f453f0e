import {
  Actions,
  DatabaseStore,
  Message,
  SendSchedules,
  SyncbackMetadataTask,
  type UndoRedoStore,
} from 'quenby-exports';

export type UndoBlock = NonNullable<ReturnType<typeof UndoRedoStore.getMostRecent>>;

const USUAL_DISPLAY_MS = 3000;
const LEAST_DISPLAY_MS = 400;

/** The task that has a message leave in a moment; undefined when the block is about something else. */
function sendingTask({ tasks }: UndoBlock): SyncbackMetadataTask | undefined {
  const [task, ...others] = tasks;
  if (!(task instanceof SyncbackMetadataTask) || others.length > 0) return undefined;
  const isSending = task.pluginId === SendSchedules.SEND_LATER && SendSchedules.isHeld(task.value);
  return isSending ? task : undefined;
}

export function isUndoSend(block: UndoBlock): boolean {
  return sendingTask(block) !== undefined;
}

/** The account from which the message leaves. */
export function accountOfMessage(block: UndoBlock): string {
  return sendingTask(block)?.accountId ?? '';
}

/** In milliseconds since 1970. */
export function getUndoSendExpiration(block: UndoBlock): number {
  return (sendingTask(block)?.value.expiration ?? 0) * 1000;
}

/** In milliseconds. A message can be taken back for as long as it has not gone out. */
export function getDisplayDuration(block: UndoBlock): number {
  if (!isUndoSend(block)) return USUAL_DISPLAY_MS;
  return Math.max(LEAST_DISPLAY_MS, getUndoSendExpiration(block) - Date.now());
}

/** Whether the block was about a message that waits to go out. */
export async function sendMessageNow(block: UndoBlock): Promise<boolean> {
  const task = sendingTask(block);
  if (!task) return false;
  const { modelId, pluginId, value } = task;
  const model = await DatabaseStore.find<Message>(Message, modelId);
  if (!model) return true;
  const expiration = Math.floor(Date.now() / 1000);
  Actions.queueTask(
    SyncbackMetadataTask.forSaving({ model, pluginId, value: { ...value, expiration } }),
  );
  value.expiration = expiration;
  return true;
}
