import {
  Actions,
  DatabaseStore,
  Platform,
  SyncbackMetadataTask,
  Thread,
  localized,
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
  /** Ids of the tasks by which this page brings conversations back. */
  private readonly waking = new Set<string>();

  activate(): void {
    this.subscriptions = [
      snoozeThreads.listen(this._onSnoozeThreads),
      DatabaseStore.listen(({ type, objectClass, objects }: DatabaseChangeRecord) => {
        // Every window hears of it.
        if (!AppEnv.isMainWindow()) return;
        if (type === 'metadata-expiration' && objectClass === 'Thread') {
          this._onMetadataExpired(objects as readonly Thread[]);
        } else if (type === 'persist' && objectClass === 'Task') {
          for (const task of objects.filter(hasWoken)) {
            // All of somebody's browsers hear of it. On the desktop the program may have been started anew.
            const isOurs = this.waking.delete(task.id) || !Platform.isBrowser();
            if (isOurs) void this.resurface(task.threadIds);
          }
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
      void AppEnv.showErrorDialog(`Sorry, we were unable to save your snooze settings. ${message}`);
    }
  };

  /** The record also carries conversations for which another feature has noted a time. */
  _onMetadataExpired(threads: readonly Thread[]): void {
    const now = Date.now();
    const expired = threads.filter(thread => {
      const time = wakeUpTime(thread);
      return time && time.getTime() < now;
    });
    if (expired.length === 0) return;
    saveExpiration(expired, null);
    const waiting = expired.filter(isSnoozed);
    if (waiting.length > 0) this._onUnsnoozeThreads(waiting);
  }

  _onUnsnoozeThreads(threads: readonly Thread[]): void {
    for (const { id } of moveThreads(threads, { ...UNSNOOZED, isWaking: true })) {
      this.waking.add(id);
    }
  }

  /** Only when they are back: what another device has dealt with meanwhile is no news. */
  private async resurface(threadIds: readonly string[]): Promise<void> {
    const threads = await DatabaseStore.modelify(Thread, threadIds);
    const returned = threads.filter(isInInbox);
    if (returned.length === 0) return;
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
