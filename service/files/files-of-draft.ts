import { link, mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { FileJSON, TaskJSON } from '../../engine/model-json';
import type { Service } from '../service';
import { fileOf } from './file-requests';
import { findStoredFile, storedFilePath } from './stored-file';

type DraftJSON = { readonly headerMessageId?: string; readonly files?: readonly FileJSON[] };

/** For each draft whose files are just being brought, the end of that. */
const underWay = new Map<string, Promise<unknown>>();

/**
 * Each engine finds the files of its own mailbox only. A draft can have begun in another one, or pass on
 * what came there: then these files are brought along.
 */
export async function bringFilesOfDraft(
  service: Service,
  personId: string,
  task: TaskJSON,
): Promise<void> {
  const { headerMessageId = '', files = [] } = (task['draft'] ?? {}) as DraftJSON;
  const key = `${task.aid} ${headerMessageId}`;
  const earlier = underWay.get(key);
  if (!earlier && !files.some(({ aid }) => aid !== task.aid)) return;
  // Sent right after it was saved, a draft must not overtake its own save: that would bring it back.
  const work = Promise.allSettled([earlier]).then(() => bringFiles(service, personId, task, files));
  underWay.set(key, work);
  try {
    await work;
  } finally {
    if (underWay.get(key) === work) underWay.delete(key);
  }
}

async function bringFiles(
  service: Service,
  personId: string,
  task: TaskJSON,
  files: readonly FileJSON[],
): Promise<void> {
  for (const { id, aid, filename } of files) {
    const isElsewhere = aid !== task.aid && service.mailboxes.ofPerson(personId, aid);
    if (!isElsewhere) continue;
    const path = storedFilePath(service.folder.mailFolder(task.aid), id, filename);
    if (await findStoredFile(path)) continue;
    const source = await fileOf(service.engines.of(aid), id, filename);
    // The engine then says which file is missing.
    if (source === undefined) continue;
    await mkdir(dirname(path), { recursive: true });
    // The other one may go with its own draft. Another request may have been faster.
    await link(source, path).catch(error => {
      if (error.code !== 'EEXIST') throw error;
    });
  }
}
