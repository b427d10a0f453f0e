import { isBrowser } from '../../../platform/current-platform';
import { readDraftSaves, WAITS_FOR_ENGINE } from '../../drovan/stored-draft-saves';
import { Actions } from '../../actions';
import type { Message } from '../../models/message';
import { SyncbackDraftTask } from '../../tasks/syncback-draft-task';
import { AccountStore } from '../account-store';
import type { DatabaseChangeRecord } from '../database-change-record';

/**
 * The last save of a draft whose account has had no sync engine since: the database does not know of it.
 */
export async function waitingSaveOf(
  headerMessageId: string,
): Promise<SyncbackDraftTask | undefined> {
  if (isBrowser()) return undefined;
  try {
    const ids = AccountStore.accounts().map(({ id }) => id);
    const saves = (await Promise.all(ids.map(readDraftSaves))).flat();
    const last = saves.findLast(save => save.headerMessageId === headerMessageId);
    return last && new SyncbackDraftTask(last);
  } catch (error) {
    // The text that the database has can be shown all the same.
    AppEnv.reportError(error);
    return undefined;
  }
}

/**
 * For a draft that nobody wants any more. Whether there was such a save.
 *
 * @param except the account that has a copy, which could not be deleted yet: the text stays as it is
 */
export async function takeBackWaiting(
  headerMessageId: string,
  { except = '' } = {},
): Promise<boolean> {
  const save = await waitingSaveOf(headerMessageId);
  if (!save || save.accountId === except) return false;
  Actions.cancelTask(save);
  return true;
}

/** The drafts of which a change tells: those that the database has now, or that wait on disk. */
export function savedDraftsIn({ type, objectClass, objects }: DatabaseChangeRecord): Message[] {
  if (type !== 'persist') return [];
  if (objectClass === 'Message') return (objects as Message[]).filter(({ draft }) => draft);
  const tasks = objects.filter(task => task instanceof SyncbackDraftTask);
  const waiting = tasks.filter(({ error }) => error?.key === WAITS_FOR_ENGINE);
  // None when a newer save of the same draft is under way.
  return waiting.map(({ draft }) => draft).filter(Boolean);
}
