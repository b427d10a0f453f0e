import type { MessageJSON, TaskJSON } from '../../engine/model-json';
import type { EngineDatabase } from './engine-database';

interface DraftTask extends TaskJSON {
  readonly draft?: { readonly hMsgId?: string };
  readonly modelHeaderMessageId?: string | null;
  readonly messageIds?: readonly string[];
}

/** For each draft, the end of what was asked of it last. */
const underWay = new Map<string, Promise<void>>();

/**
 * Has all that is asked of a draft done in the order in which it came. Its files may be a while on their way,
 * and an older text that came after a newer one would take its place, or leave.
 *
 * @param withFiles begun for all at once: one after the other, they would wait ever longer for a missing file
 */
export async function inOrderOfDrafts(
  task: TaskJSON,
  database: EngineDatabase,
  withFiles: Promise<TaskJSON>,
  accept: (task: TaskJSON) => void,
): Promise<void> {
  const drafts = draftsOf(task, database).map(headerMessageId => `${task.aid} ${headerMessageId}`);
  const earlier = drafts.map(draft => underWay.get(draft));
  const done = Promise.allSettled([withFiles, ...earlier]).then(() => withFiles.then(accept));
  for (const draft of drafts) underWay.set(draft, done);
  try {
    await done;
  } finally {
    for (const draft of drafts) if (underWay.get(draft) === done) underWay.delete(draft);
  }
}

/** Their Message-IDs. */
function draftsOf(task: DraftTask, database: EngineDatabase): string[] {
  const { __cls, draft, modelHeaderMessageId, messageIds } = task;
  const named = draft?.hMsgId ?? modelHeaderMessageId;
  if (named) return [named];
  if (__cls !== 'DestroyDraftTask' || !messageIds) return [];
  // Browsers name a draft by its Message-ID until the engine has given it an id.
  return messageIds.map(
    id => database.object<MessageJSON>('Message', id)?.hMsgId ?? id.replace(/^draft-/, ''),
  );
}
