import { Actions } from '../../actions';
import { Message } from '../../models/message';
import { SyncbackDraftTask } from '../../tasks/syncback-draft-task';
import { DatabaseStore } from '../database-store';
import { isOpenInOtherWindow } from './composer-windows';
import { desktopDrafts } from './desktop-drafts';
import { readWords, removeWords, type UnsavedWords } from './unsaved-words';

/** The sync engine notes the time of a save in whole seconds. */
const A_SECOND = 1000;

/**
 * For the desktop: saves what was written right before the program or its pages were killed.
 *
 * @param own the draft of a window that has come back. The main window does it for those that have none.
 */
export async function saveWordsOfLastRun(own?: string): Promise<void> {
  const found = [...(await readWords())];
  // A draft that can't be saved now must not keep the others from it: they would go on without their last words.
  await Promise.all(
    found.map(([path, words]) => saveUnlessOld(path, words, own).catch(AppEnv.reportError)),
  );
}

async function saveUnlessOld(path: string, words: UnsavedWords, own?: string): Promise<void> {
  const { writtenAt, save } = words;
  const { headerMessageId } = save;
  // Where somebody writes in another window, that has newer ones.
  if (own ? headerMessageId !== own : isOpenInOtherWindow(headerMessageId)) return;
  const draft = await DatabaseStore.findBy(Message, { headerMessageId, draft: true });
  const isWaiting = await desktopDrafts.waitingSaveOf(headerMessageId);
  // A window that closes may have saved them, and had no time to forget them.
  if (draft && !isWaiting && Number(draft.date) + A_SECOND < writtenAt) {
    const task = new SyncbackDraftTask(save);
    Actions.queueTasks([task]);
    await desktopDrafts.keep(task);
  }
  await removeWords(path);
}
