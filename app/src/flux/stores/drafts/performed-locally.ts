import { localized } from '../../../intl';
import { WAITS_FOR_ENGINE } from '../../drovan/stored-draft-saves';
import type { Task } from '../../tasks/task';
import { AccountStore } from '../account-store';
import { TaskQueue } from '../task-queue';

/** A sync engine that takes longer has probably ended: then the text is not safe yet. */
const LONGEST_SAVE_MS = 20_000;

/**
 * Resolves when the draft that the task saves is safe. False: it waits on disk, since nothing else can be
 * done with it before its account has a sync engine again.
 */
export async function performedLocally(task: Task): Promise<boolean> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(notSaved('The sync engine is silent')), LONGEST_SAVE_MS);
  });
  const { error } = await Promise.race([TaskQueue.waitForPerformLocal(task), limit]);
  clearTimeout(timer);
  if (error?.key === WAITS_FOR_ENGINE) return false;
  // Without a folder for drafts it is kept all the same.
  if (error && error.key !== 'no-drafts-folder') throw notSaved(error.key);
  return true;
}

export function unableToSync(accountId: string): Error {
  const address = AccountStore.accountForId(accountId)?.emailAddress ?? accountId;
  return new Error(localized('Quenby is unable to sync %@', address));
}

/** The person reads the message, not the cause. */
function notSaved(cause: string): Error {
  return new Error(localized('The draft could not be saved.'), { cause });
}
