import { AccountStore } from '../stores/account-store';
import { WaitingDraftStore } from '../stores/waiting-draft-store';
import { readDraftSaves, writeDraftSaves, type DraftSave } from './stored-draft-saves';
import type { UnansweredTasks } from './unanswered-tasks';

/**
 * Keeps drafts on disk while their account has no sync engine: the next one may start only after the
 * person has found another password, and the program has ended meanwhile.
 */
export class DraftsOnDisk {
  private readonly recalled = new Map<string, Promise<void>>();
  private readonly stored = new Map<string, readonly DraftSave[]>();
  /** By Message-ID: the windows need hear no more of these. */
  private readonly settled = new Map<string, DraftSave>();
  private lastWrite: Promise<void> = Promise.resolve();

  /** @param onSettled called when a draft is safe that nobody else will answer for */
  constructor(
    private readonly unanswered: UnansweredTasks,
    private readonly onSettled: (save: DraftSave) => void,
  ) {}

  /** Has the account's next engine get what an earlier run of the program has left behind. */
  recall(accountId: string): Promise<void> {
    const recalled = this.recalled.get(accountId) ?? this.read(accountId);
    this.recalled.set(accountId, recalled);
    return recalled;
  }

  /** Brings the disk in line with what no engine of the account has answered. */
  async update(accountId: string): Promise<void> {
    await this.recall(accountId);
    this.lastWrite = this.lastWrite
      .then(() => this.write(accountId))
      .catch(error => AppEnv.reportError(error));
    await this.lastWrite;
  }

  holds({ aid, id }: DraftSave): boolean {
    return this.stored.get(aid)?.some(save => save.id === id) ?? false;
  }

  /** An engine has the task now. Left on disk, it would bring back an old text one day. */
  noteAnswer(taskId: string): void {
    for (const [accountId, saves] of this.stored) {
      if (saves.some(({ id }) => id === taskId)) void this.update(accountId);
    }
  }

  /** The draft has been saved anew, perhaps in another account. */
  replace(headerMessageId: string): void {
    const former = this.settled.get(headerMessageId);
    if (!former) return;
    this.settled.delete(headerMessageId);
    this.unanswered.noteAnswer(former.id);
    this.noteAnswer(former.id);
  }

  /** For a removed account. The disk still knows, in case it comes back. */
  forget(accountId: string): void {
    this.recalled.delete(accountId);
    this.stored.delete(accountId);
    WaitingDraftStore.replace(accountId, []);
  }

  private async read(accountId: string): Promise<void> {
    try {
      const saves = await readDraftSaves(accountId);
      this.note(accountId, saves);
      this.unanswered.noteEarlier(accountId, saves);
      for (const save of saves) this.settle(save);
    } catch (error) {
      AppEnv.reportError(error);
    }
  }

  private async write(accountId: string): Promise<void> {
    const saves = this.unanswered.draftSavesFor(accountId);
    const before = this.stored.get(accountId) ?? [];
    if (String(saves.map(({ id }) => id)) !== String(before.map(({ id }) => id))) {
      await writeDraftSaves(accountId, saves);
      this.note(accountId, saves);
    }
    if (!AccountStore.accountForId(accountId)?.hasSyncStateError()) return;
    for (const save of saves) {
      if (this.settled.get(save.headerMessageId) === save) continue;
      this.settle(save);
      this.onSettled(save);
    }
  }

  /**
   * Two saves of a draft can wait at once. Only the newest stays: the older text would be shown again with
   * every other draft that is saved, and come back when the person deletes this one.
   */
  private settle(save: DraftSave): void {
    const { aid, headerMessageId } = save;
    if (this.settled.get(headerMessageId)?.aid === aid) this.replace(headerMessageId);
    this.settled.set(headerMessageId, save);
  }

  private note(accountId: string, saves: readonly DraftSave[]): void {
    this.stored.set(accountId, saves);
    WaitingDraftStore.replace(accountId, saves);
  }
}
