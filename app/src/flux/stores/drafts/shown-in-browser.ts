import { forgetDraft, writeDraftToReplica } from '../../../services/browser-drafts';
import { Message } from '../../models/message';
import { DatabaseChangeRecord } from '../database-change-record';
import { DatabaseStore } from '../database-store';

/** Whether the hosted service's copy of the mail in this browser has the draft now. */
export async function saveInReplica(draft: Message): Promise<boolean> {
  try {
    return await writeDraftToReplica(draft);
  } catch (error) {
    const { message = 'unknown' } = (error ?? {}) as Partial<Error>;
    AppEnv.reportError(new Error(`draft could not be written to the replica: ${message}`));
    return false;
  }
}

/** Views need not wait for the hosted service to send the draft back. */
export async function showInBrowser(draft: Message): Promise<void> {
  if (!(await saveInReplica(draft))) tellOfChange('persist', draft);
}

export async function hideInBrowser(
  draft: Pick<Message, 'id' | 'accountId' | 'headerMessageId'>,
): Promise<void> {
  const { id, accountId, headerMessageId } = draft;
  await forgetDraft(draft).catch(() => {});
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
