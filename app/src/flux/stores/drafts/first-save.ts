import { isBrowser } from '../../../platform/current-platform';
import type { Message } from '../../models/message';
import type { DraftEditingSession } from '../draft-editing-session';
import { browserDraftId } from './browser-draft-id';
import * as OpenSessions from './open-sessions';
import { performedLocally } from './performed-locally';
import { showInBrowser } from './shown-in-browser';

/** Opens a draft that has just been made. */
export function openNewDraft(draft: Message): DraftEditingSession {
  if (isBrowser()) draft.id ??= browserDraftId(draft.headerMessageId);
  return OpenSessions.open(draft.headerMessageId, draft);
}

/** Saves a draft as it is, and resolves with whether the conversations of this window know of it then. */
export async function saveInSight(session: DraftEditingSession): Promise<boolean> {
  const draft = session.draft()!;
  const task = session.queueSave(draft);
  if (isBrowser()) {
    await showInBrowser(draft);
    return true;
  }
  // Without a sync engine only those of the main window do.
  return (await performedLocally(task)) || AppEnv.isMainWindow();
}
