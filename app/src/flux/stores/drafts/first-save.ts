import type { Message } from '../../models/message';
import type { DraftEditingSession } from '../draft-editing-session';
import { draftStorage } from './draft-storage';
import { newDraftId } from './new-draft-id';
import * as OpenSessions from './open-sessions';

/** Opens a draft that has just been made. */
export function openNewDraft(draft: Message): DraftEditingSession {
  const id = newDraftId(draft.headerMessageId);
  if (id) draft.id ??= id;
  return OpenSessions.open(draft.headerMessageId, draft);
}

/** Saves a draft as it is, and resolves with whether the conversations of this window show it then. */
export function saveInSight(session: DraftEditingSession): Promise<boolean> {
  return draftStorage.show(session.queueSave(session.draft()!));
}
