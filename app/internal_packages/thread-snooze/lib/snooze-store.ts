import {
  Actions,
  DatabaseStore,
  SyncbackMetadataTask,
  Thread,
  claimDeeds,
  claimMoments,
  localized,
  type ChangeFolderTask,
  type DatabaseChangeRecord,
} from 'quenby-exports';
import { snoozeThreads } from './snooze-actions';
import {
  hasWoken,
  markUnreadOrResurfaceThreads,
  moveThreads,
  snoozedUntilMessage,
} from './snooze-moves';
import { PLUGIN_ID, isInInbox, isSnoozed, wakeUpTime } from './snoozed-thread';

const UNSNOOZED = { snooze: false, description: 'Unsnoozed' };

/**
 * Puts conversations off, and brings them back. The sync engine watches the clock: it also knows of
 * times that passed while the program was off.
 */
class SnoozeStoreClass {
  private subscriptions: (() => void)[] = [];
  /** By conversation, the times that have had their effect: a change on its way may still carry them. */
  private readonly woken = new Map<string, number>();

  activate(): void {
    this.subscriptions = [
      snoozeThreads.listen(this._onSnoozeThreads),
      DatabaseStore.listen(({ type, objectClass, objects }: DatabaseChangeRecord) => {
        // Every window hears of it.
        if (!AppEnv.isMainWindow()) return;
        if (type === 'metadata-expiration' && objectClass === 'Thread') {
          void this._onMetadataExpired(objects as readonly Thread[]);
        } else if (type === 'persist' && objectClass === 'Task') {
          for (const task of objects.filter(hasWoken)) void this.resurface(task);
        }
      }),
    ];
  }

  deactivate(): void {
    for (const end of this.subscriptions.splice(0)) end();
  }

  readonly _onSnoozeThreads = (threads: readonly Thread[], until: string): void => {
    try {
      const description = snoozedUntilMessage(new Date(until));
      moveThreads(threads, { snooze: true, description });
      saveExpiration(threads, until);
    } catch (error) {
      // Accounts that took part in it have nobody to wake their conversations.
      try {
        moveThreads(threads, UNSNOOZED);
      } catch (repairError) {
        console.error('SnoozeStore could not move the conversations back', repairError);
      }
      Actions.closePopover();
      AppEnv.reportError(error as Error);
      const { message } = error as Error;
      void AppEnv.showErrorDialog(
        localized('Sorry, we were unable to save your snooze settings. %@', message),
      );
    }
  };

  /** The record also carries conversations for which another feature has noted a time. */
  async _onMetadataExpired(threads: readonly Thread[]): Promise<void> {
    const now = Date.now();
    const due = threads.filter(thread => {
      const time = wakeUpTime(thread)?.getTime();
      return time && time < now && this.woken.get(thread.id) !== time;
    });
    if (due.length === 0) return;
    for (const thread of due) this.woken.set(thread.id, wakeUpTime(thread)!.getTime());
    const expired = await claimMoments(due[0]!.accountId, due, PLUGIN_ID);
    // Whoever has them may break down, and then we are told once more.
    for (const thread of due) if (!expired.includes(thread)) this.woken.delete(thread.id);
    if (expired.length === 0) return;
    saveExpiration(expired, null);
    const waiting = expired.filter(isSnoozed);
    if (waiting.length > 0) this._onUnsnoozeThreads(waiting);
  }

  _onUnsnoozeThreads(threads: readonly Thread[]): void {
    moveThreads(threads, { ...UNSNOOZED, isWaking: true });
  }

  /** Only when they are back: what another device has dealt with meanwhile is no news. */
  private async resurface({ id, accountId, threadIds }: ChangeFolderTask): Promise<void> {
    const threads = await DatabaseStore.modelify(Thread, threadIds);
    const returned = threads.filter(isInInbox);
    if (returned.length === 0) return;
    const [isOurs] = await claimDeeds(accountId, [`resurface ${id}`]);
    if (!isOurs) return;
    await markUnreadOrResurfaceThreads(returned, localized('Unsnoozed message'));
  }
}

function saveExpiration(threads: readonly Thread[], expiration: string | null): void {
  Actions.queueTasks(
    threads.map(model =>
      SyncbackMetadataTask.forSaving({ model, pluginId: PLUGIN_ID, value: { expiration } }),
    ),
  );
}

export const SnoozeStore = new SnoozeStoreClass();
