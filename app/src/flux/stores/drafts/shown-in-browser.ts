import { removeDraftFromReplica, writeDraftToReplica } from '../../../services/browser-drafts';
import { Message } from '../../models/message';
import { DatabaseChangeRecord } from '../database-change-record';
import { DatabaseStore } from '../database-store';

/** Views need not wait for the hosted service to send the draft back. */
export async function showInBrowser(draft: Message): Promise<void> {
  const isStored = await writeDraftToReplica(draft).catch(error => {
    const problem = `draft could not be written to the replica: ${error?.message ?? 'unknown'}`;
    AppEnv.reportError(new Error(problem));
    return false;
  });
  if (!isStored) tellOfChange('persist', draft);
}

export async function hideInBrowser(
  draft: Pick<Message, 'id' | 'accountId' | 'headerMessageId'>,
): Promise<void> {
  const { id, accountId, headerMessageId } = draft;
  await removeDraftFromReplica(id).catch(() => {});
  tellOfChange('unpersist', new Message({ id, accountId, headerMessageId, draft: true }));
}

function tellOfChange(type: 'persist' | 'unpersist', draft: Message): void {
  DatabaseStore.trigger(
    new DatabaseChangeRecord({
      type,
      objectClass: 'Message',
      objects: [draft],
      objectsRawJSON: [draft.toJSON()],
    }),
  );
}
