import { localized } from '../../../intl';
import { Actions } from '../../actions';
import { readDraftSaves, WAITS_FOR_ENGINE } from '../../drovan/stored-draft-saves';
import { DestroyDraftTask } from '../../tasks/destroy-draft-task';
import { SyncbackDraftTask } from '../../tasks/syncback-draft-task';
import { AccountStore } from '../account-store';
import { OnlineStatusStore } from '../online-status-store';
import { TaskQueue } from '../task-queue';
import type { DraftStorage } from './draft-storage';
import { forgetWords, notedWords, noteWords } from './unsaved-words';

/** A sync engine that takes longer has probably ended: then the text is not safe yet. */
const LONGEST_SAVE_MS = 20_000;

/** The sync engine of its account keeps a draft. While there is none, the last save waits on disk. */
export const desktopDrafts: DraftStorage = {
  hasRoom: () => OnlineStatusStore.hasRoomOnDisk(),

  // A window that takes longer to close would look as if it hung.
  longestWaitAtEnd: 700,

  isUndelivered: () => false,

  async keep(save) {
    const words = notedWords(save.headerMessageId);
    let timer: ReturnType<typeof setTimeout> | undefined;
    const limit = new Promise<never>((_, reject) => {
      timer = setTimeout(() => reject(notSaved('The sync engine is silent')), LONGEST_SAVE_MS);
    });
    const { error } = await Promise.race([TaskQueue.waitForPerformLocal(save), limit]);
    clearTimeout(timer);
    // Without a folder for drafts it is kept all the same.
    const isKept = !error || [WAITS_FOR_ENGINE, 'no-drafts-folder'].includes(error.key);
    if (!isKept) throw notSaved(error.key);
    void forgetWords(words);
    return error?.key !== WAITS_FOR_ENGINE;
  },

  writeDown: noteWords,

  /** Of drafts that wait on disk, only the main window hears. */
  async show(save) {
    return (await desktopDrafts.keep(save)) || AppEnv.isMainWindow();
  },

  async waitingSaveOf(headerMessageId) {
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
  },

  async drop({ id, accountId, headerMessageId }, keepsFiles = false) {
    void forgetWords(notedWords(headerMessageId));
    if (id) Actions.queueTask(new DestroyDraftTask({ accountId, messageIds: [id], keepsFiles }));
    // It may have been on its way to an account that has no sync engine.
    const waiting = await desktopDrafts.waitingSaveOf(headerMessageId);
    // Without an engine, the copy in the same account stays for now, and must not show an older text.
    if (!waiting || (id && waiting.accountId === accountId)) return Boolean(id);
    Actions.cancelTask(waiting);
    return true;
  },

  async dropFormerCopy({ id, accountId }, keepsFiles) {
    // That of a removed account is gone already.
    if (!AccountStore.accountForId(accountId)) return;
    Actions.queueTask(new DestroyDraftTask({ accountId, messageIds: [id], keepsFiles }));
  },

  /** The sync engine knows by itself what has left. */
  async stopDelivery() {},
};

/** The person reads the message, not the cause. */
function notSaved(cause: string): Error {
  return new Error(localized('The draft could not be saved.'), { cause });
}
