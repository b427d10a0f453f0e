import { noteDiscards } from '../../../services/replica/discarded-drafts';
import { forgetSaves, isUndelivered, noteOfSave } from '../../../services/replica/local-drafts';
import { repeatDiscards } from '../../../services/replica/repeated-saves';
import { applyDraft, unpersistModels } from '../../../services/replica/replica-writer';
import { Actions } from '../../actions';
import { Message } from '../../models/message';
import { DestroyDraftTask } from '../../tasks/destroy-draft-task';
import { AccountStore } from '../account-store';
import { DatabaseChangeRecord } from '../database-change-record';
import { DatabaseStore } from '../database-store';
import { desktopDrafts } from './desktop-drafts';
import type { DraftStorage, StoredDraft } from './draft-storage';
import { browserDraftId } from './new-draft-id';

/**
 * The replica keeps a draft, the browser's copy of the mail, and has it delivered to the hosted service
 * however long that cannot be reached.
 */
export const hostedDrafts: DraftStorage = {
  hasRoom: () => true,

  // The page itself writes the text down, and loads again in sight of the person.
  longestWaitAtEnd: 2500,

  isUndelivered,

  /** Without a replica, the sync engine at the service has to say that it has the draft. */
  async keep(save) {
    return (await saveInReplica(save.draft)) || desktopDrafts.keep(save);
  },

  /** As if it had been saved, and the service could not be told of it yet. */
  async writeDown(save) {
    const webDb = DatabaseStore._webDb;
    if (!webDb || !save.draft.id) return;
    // Without the text, the note would have an older one delivered; without the note, the text would be replaced.
    const alongside = [noteOfSave(save)];
    await applyDraft(webDb, save.draft.toJSON(), { isTold: false, alongside });
  },

  /** Views need not wait for the service to send the draft back. */
  async show({ draft }) {
    if (!(await saveInReplica(draft))) tellOfChange('persist', draft);
    return true;
  },

  /** What waits for the service is in the replica, which is the database here. */
  async waitingSaveOf() {
    return undefined;
  },

  async drop({ id, accountId, headerMessageId }, keepsFiles = false) {
    if (!id) return false;
    Actions.queueTask(new DestroyDraftTask({ accountId, messageIds: [id], keepsFiles }));
    await hide({ id, accountId, headerMessageId });
    return true;
  },

  async dropFormerCopy(copy) {
    const { id, accountId, headerMessageId } = copy;
    const webDb = DatabaseStore._webDb;
    if (!webDb) return;
    // A mailbox that the person has lost takes no requests, and its draft was kept here alone.
    if (AccountStore.accountForId(accountId)) {
      await noteDiscards(webDb, { accountId, messageIds: [id] }, headerMessageId);
    }
    await forget(copy);
  },

  async stopDelivery({ accountId, headerMessageId }) {
    await hide({ id: browserDraftId(headerMessageId), accountId, headerMessageId });
  },
};

async function saveInReplica(draft: Message): Promise<boolean> {
  try {
    return await writeDraftToReplica(draft);
  } catch (error) {
    const { message = 'unknown' } = (error ?? {}) as Partial<Error>;
    AppEnv.reportError(new Error(`draft could not be written to the replica: ${message}`));
    return false;
  }
}

/** Whether the draft is in the replica now. */
async function writeDraftToReplica(draft: Message): Promise<boolean> {
  const webDb = DatabaseStore._webDb;
  if (!webDb || !draft.id) return false;
  await applyDraft(webDb, draft.toJSON());
  return true;
}

async function hide(draft: StoredDraft): Promise<void> {
  await forget(draft).catch(() => {});
  tellOfChange('unpersist', new Message({ ...draft, draft: true }));
}

/** No save that still waits shall bring the draft back. */
async function forget({ id, accountId, headerMessageId }: StoredDraft): Promise<void> {
  const webDb = DatabaseStore._webDb;
  if (!webDb) return;
  await forgetSaves(webDb, { accountId, headerMessageId });
  // One that has moved to another account before the service knew it has kept its id.
  const sql = 'SELECT 1 FROM Message WHERE id = ? AND accountId = ?';
  const rows = await webDb.all(sql, [id, accountId]);
  if (rows.length > 0) await unpersistModels(webDb, 'Message', [{ id }]);
  await repeatDiscards(webDb);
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
