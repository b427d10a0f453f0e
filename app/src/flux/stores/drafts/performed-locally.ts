import { localized } from '../../../intl';
import type { Task } from '../../tasks/task';
import { TaskQueue } from '../task-queue';

/** A sync engine that takes longer has probably ended: then the text is not safe yet. */
const LONGEST_SAVE_MS = 20_000;

/** Resolves when the local database has the draft that the task saves. */
export async function performedLocally(task: Task): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(notSaved('The sync engine is silent')), LONGEST_SAVE_MS);
  });
  const { error } = await Promise.race([TaskQueue.waitForPerformLocal(task), limit]);
  clearTimeout(timer);
  // Without a folder for drafts it is kept all the same.
  if (error && error.key !== 'no-drafts-folder') throw notSaved(error.key);
}

/** The person reads the message, not the cause. */
export function notSaved(cause: string): Error {
  return new Error(localized('The draft could not be saved.'), { cause });
}
