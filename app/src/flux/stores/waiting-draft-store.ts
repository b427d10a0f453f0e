import { QuenbyStore } from '../../global/quenby-store';
import type { DraftSave } from '../drovan/stored-draft-saves';
import type { Message } from '../models/message';
import { SyncbackDraftTask } from '../tasks/syncback-draft-task';

/**
 * The drafts whose last text the database does not know, since their account has no sync engine to save
 * it. Only the main window hears of them.
 */
class WaitingDraftStoreClass extends QuenbyStore {
  private readonly byAccount = new Map<string, readonly Message[]>();

  /** The latest first. */
  draftsIn(accountIds: readonly string[]): readonly Message[] {
    return accountIds
      .flatMap(id => this.byAccount.get(id) ?? [])
      .sort((a, b) => Number(b.date) - Number(a.date));
  }

  /** @param saves the latest last */
  replace(accountId: string, saves: readonly DraftSave[]): void {
    if (saves.length === 0 && !this.byAccount.has(accountId)) return;
    const latest = new Map(saves.map(save => [save.headerMessageId, save]));
    const drafts = [...latest.values()].map(save => new SyncbackDraftTask(save).draft);
    for (const draft of drafts) draft.id ||= waitingId(draft);
    this.byAccount.set(accountId, drafts);
    this.trigger();
  }
}

export const WaitingDraftStore = new WaitingDraftStoreClass();

/** For lists. The engine that saves the draft one day gives it its real id. */
const waitingId = ({ headerMessageId }: Pick<Message, 'headerMessageId'>) =>
  `waiting ${headerMessageId}`;

/** Whether the database has never had the draft. */
export function isOnlyWaiting(draft: Pick<Message, 'id' | 'headerMessageId'>): boolean {
  return draft.id === waitingId(draft);
}
