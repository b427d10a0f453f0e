import { link, mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { FileJSON, TaskJSON } from '../../engine/model-json';
import type { Service } from '../service';
import { fileOf } from './file-requests';
import { findStoredFile, storedFilePath } from './stored-file';

interface DraftTask extends TaskJSON {
  readonly draft?: { readonly files?: readonly FileJSON[] };
}

/**
 * Each engine finds the files of its own mailbox only. A draft can have begun in another one, or pass on
 * what came there: then these files are brought along, and are the new mailbox's from then on.
 */
export async function withFilesOfDraft(
  service: Service,
  personId: string,
  task: DraftTask,
): Promise<TaskJSON> {
  const { draft } = task;
  if (!draft?.files?.some(({ aid }) => aid !== task.aid)) return task;
  const files: FileJSON[] = [];
  for (const file of draft.files) {
    const isHere = file.aid === task.aid || (await bring(service, personId, file, task.aid));
    // Otherwise the engine says that it is missing.
    files.push(isHere ? { ...file, aid: task.aid } : file);
  }
  return { ...task, draft: { ...draft, files } };
}

/** False when there is no such file, or none that the person may have. */
async function bring(
  service: Service,
  personId: string,
  { id, aid, filename }: FileJSON,
  mailboxId: string,
): Promise<boolean> {
  const path = storedFilePath(service.folder.mailFolder(mailboxId), id, filename);
  if (await findStoredFile(path)) return true;
  if (!service.mailboxes.ofPerson(personId, aid)) return false;
  const source = await fileOf(service.engines.of(aid), id, filename);
  if (source === undefined) return false;
  await mkdir(dirname(path), { recursive: true });
  // The other one may go with its own draft. Another request may have been faster.
  await link(source, path).catch(error => {
    if (error.code !== 'EEXIST') throw error;
  });
  return true;
}
