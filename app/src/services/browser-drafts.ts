/** What the browser build does with drafts beside its tasks. */
import type { Message } from '../flux/models/message';
import { DatabaseStore } from '../flux/stores/database-store';
import { noteDiscards } from './replica/discarded-drafts';
import { forgetSaves } from './replica/local-drafts';
import { repeatDiscards } from './replica/repeated-saves';
import { applyDraft, unpersistModels } from './replica/replica-writer';

/** Whether the draft is in the browser's copy of the mail now. */
export async function writeDraftToReplica(draft: Message): Promise<boolean> {
  const webDb = DatabaseStore._webDb;
  if (!webDb || !draft?.id) return false;
  await applyDraft(webDb, draft.toJSON());
  return true;
}

type StoredDraft = Pick<Message, 'id' | 'accountId' | 'headerMessageId'>;

/** For one that nobody wants any more: no save that still waits shall bring it back. */
export async function forgetDraft({ id, accountId, ...draft }: StoredDraft): Promise<void> {
  const webDb = DatabaseStore._webDb;
  if (!webDb) return;
  await forgetSaves(webDb, { accountId, ...draft });
  // One that has moved to another account before the service knew it has kept its id.
  const sql = 'SELECT 1 FROM Message WHERE id = ? AND accountId = ?';
  const rows = await webDb.all(sql, [id, accountId]);
  if (rows.length > 0) await unpersistModels(webDb, 'Message', [{ id }]);
  await repeatDiscards(webDb);
}

/** What a draft leaves behind in the account that it has moved on from. */
export async function discardFormerCopy(copy: StoredDraft): Promise<void> {
  const webDb = DatabaseStore._webDb;
  if (!webDb) return;
  const { id, accountId, headerMessageId } = copy;
  await noteDiscards(webDb, { accountId, messageIds: [id] }, headerMessageId);
  await forgetDraft(copy);
}
