/** What the browser build does with drafts beside its tasks. */
import type { Message } from '../flux/models/message';
import { DatabaseStore } from '../flux/stores/database-store';
import { forgetSaves } from './replica/local-drafts';
import { applyDraft, unpersistModels } from './replica/replica-writer';

/** Whether the draft is in the browser's copy of the mail now. */
export async function writeDraftToReplica(draft: Message): Promise<boolean> {
  const webDb = DatabaseStore._webDb;
  if (!webDb || !draft?.id) return false;
  await applyDraft(webDb, draft.toJSON());
  return true;
}

export async function removeDraftFromReplica(draftId: string): Promise<void> {
  const webDb = DatabaseStore._webDb;
  if (webDb) await unpersistModels(webDb, 'Message', [{ id: draftId }]);
}

/** For one that nobody wants any more: no save that still waits shall bring it back. */
export async function forgetDraft(
  draft: Pick<Message, 'id' | 'accountId' | 'headerMessageId'>,
): Promise<void> {
  const webDb = DatabaseStore._webDb;
  if (webDb) await forgetSaves(webDb, draft);
  await removeDraftFromReplica(draft.id);
}
