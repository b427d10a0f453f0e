import { Actions } from '../../actions';
import { Message } from '../../models/message';
import { DestroyDraftTask } from '../../tasks/destroy-draft-task';
import { DatabaseStore } from '../database-store';
import { isOpenInOtherWindow } from './composer-windows';
import * as OpenSessions from './open-sessions';

/**
 * For the desktop's main window: deletes the new messages that were open when the program was killed, and in which
 * nobody had written. Otherwise they go with their window.
 */
export async function deleteLeftBehind(): Promise<void> {
  const drafts = await DatabaseStore.findAll<Message>(Message, { draft: true });
  for (const { accountId, id } of drafts.filter(isLeftBehind)) {
    Actions.queueTask(new DestroyDraftTask({ accountId, messageIds: [id], ifOnlyBegun: true }));
  }
}

function isLeftBehind(draft: Message): boolean {
  const { date, forwardedHeaderMessageId, headerMessageId, pristine, replyToHeaderMessageId } =
    draft;
  // An answer shows again in its conversation, and goes with that.
  if (!pristine || replyToHeaderMessageId || forwardedHeaderMessageId) return false;
  // This page may have been loaded anew while the other windows stayed open.
  const isOpen = isOpenInOtherWindow(headerMessageId) || OpenSessions.held(headerMessageId);
  return Number(date) < performance.timeOrigin && !isOpen;
}
