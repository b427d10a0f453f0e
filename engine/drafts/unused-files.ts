import { rm } from 'node:fs/promises';
import { cachedFileFolder } from '../bodies/cached-files';
import type { Engine } from '../engine';
import type { FileJSON, MessageJSON } from '../model-json';

/** Of a message that is gone. */
export interface LeftFiles {
  readonly headerMessageId: string;
  readonly threadId: string;
  readonly files: readonly FileJSON[];
}

/** Files that were attached on this computer have such ids; all others belong to the message that they came with. */
const ATTACHED_HERE = /^local-/;

/** Deletes the files of a message that is gone, unless another one lists them as well. */
export async function removeUnusedFiles(engine: Engine, left: LeftFiles): Promise<void> {
  const attached = left.files.filter(
    ({ id, messageId }) => ATTACHED_HERE.test(id) || !engine.store.message(messageId),
  );
  if (attached.length === 0) return;
  const used = new Set(relatedMessages(engine, left).flatMap(({ files }) => files.map(f => f.id)));
  for (const file of attached) {
    if (used.has(file.id)) continue;
    await rm(cachedFileFolder(engine.configDir, file), { recursive: true, force: true });
  }
}

/**
 * The same file is attached to a draft that was moved to another account, and to forwards, which
 * stay in the conversation.
 */
function relatedMessages({ store }: Engine, { headerMessageId, threadId }: LeftFiles) {
  return store.database
    .all<{ data: string }>(
      `SELECT data FROM Message WHERE headerMessageId = ?
        UNION ALL SELECT data FROM Message WHERE threadId = ?
        UNION ALL SELECT data FROM Message WHERE draft != 0`,
      headerMessageId,
      threadId,
    )
    .map(({ data }) => JSON.parse(data) as MessageJSON);
}
