import {
  Actions,
  DatabaseStore,
  Message,
  SyncbackMetadataTask,
  type UndoRedoStore,
} from 'quenby-exports';

export type UndoBlock = NonNullable<ReturnType<typeof UndoRedoStore.getMostRecent>>;

const PLUGIN_ID = 'send-later';
const USUAL_DISPLAY_MS = 3000;
const LEAST_DISPLAY_MS = 400;

/** What keeps a message that was sent with the chance to take it back. */
interface SendLaterMetadata {
  /** When it really goes out, in seconds since 1970. */
  expiration?: number | null;
  readonly isUndoSend?: boolean;
}

function metadataOf({ tasks }: UndoBlock): SendLaterMetadata | null {
  const [task, ...others] = tasks;
  const isMetadata = task instanceof SyncbackMetadataTask && others.length === 0;
  return isMetadata ? (task.value as SendLaterMetadata | null) : null;
}

export function isUndoSend(block: UndoBlock): boolean {
  return Boolean(metadataOf(block)?.isUndoSend);
}

/** In milliseconds since 1970. */
export function getUndoSendExpiration(block: UndoBlock): number {
  return (metadataOf(block)?.expiration ?? 0) * 1000;
}

/** In milliseconds. A message can be taken back for as long as it has not gone out. */
export function getDisplayDuration(block: UndoBlock): number {
  if (!isUndoSend(block)) return USUAL_DISPLAY_MS;
  return Math.max(LEAST_DISPLAY_MS, getUndoSendExpiration(block) - Date.now());
}

/** Whether the block was about a message that waits to go out. */
export async function sendMessageNow(block: UndoBlock): Promise<boolean> {
  const metadata = metadataOf(block);
  if (!metadata?.isUndoSend) return false;
  const { modelId } = block.tasks[0] as SyncbackMetadataTask;
  const model = await DatabaseStore.find<Message>(Message, modelId);
  if (!model) return true;
  const expiration = Math.floor(Date.now() / 1000);
  Actions.queueTask(
    SyncbackMetadataTask.forSaving({
      model,
      pluginId: PLUGIN_ID,
      value: { ...metadata, expiration },
    }),
  );
  metadata.expiration = expiration;
  return true;
}
