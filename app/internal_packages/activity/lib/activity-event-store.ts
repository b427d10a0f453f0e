import {
  Actions,
  DatabaseStore,
  FocusedPerspectiveStore,
  NativeNotifications,
  PopoverStore,
  Thread,
  localized,
  type Message,
} from 'quenby-exports';
import { QuenbyStore } from 'quenby-store';
import { actionsOf, type ActivityAction } from './activity-action';
import { ActivityDataSource } from './activity-data-source';
import { markViewed } from './mark-viewed';
import { configForPluginId } from './plugin-helpers';

const MOST_MESSAGES = 500;
const MOST_ACTIONS = 100;
const MOST_COUNTED = 999;
/** The window has more urgent things to read first. */
const BEFORE_QUERY_MS = 2000;
const REPEATS_SETTING = 'core.notifications.enabledForRepeatedTrackingEvents';

/** When the person last closed the list, and up to when they were notified; in Unix seconds. */
interface SeenActivity {
  activityListViewed?: number;
  activityListNotified?: number;
}

/** What the readers of the person's mail did, newest first. */
class ActivityEventStoreClass extends QuenbyStore {
  private messages: readonly Message[] | undefined;
  private latest: readonly ActivityAction[] = [];
  private unseen = 0;
  /** When a notification was last shown, by conversation and plug-in. */
  private readonly notifiedAt = new Map<string, number>();

  activate(): void {
    // At the first start everything would be news, however old it is.
    seenActivity().activityListNotified ||= Date.now() / 1000;
    this.listenTo(markViewed, this.noteViewed);
    this.listenTo(FocusedPerspectiveStore, this.update);
    setTimeout(() => {
      const source = new ActivityDataSource();
      source.buildObservable({ messageLimit: MOST_MESSAGES });
      source.subscribe(messages => {
        this.messages = messages;
        this.update();
      });
    }, BEFORE_QUERY_MS);
  }

  /** It goes on for as long as the window lives. */
  deactivate(): void {}

  actions(): readonly ActivityAction[] {
    return this.latest;
  }

  unreadCount(): number | string {
    return this.unseen > MOST_COUNTED ? `${MOST_COUNTED}+` : this.unseen;
  }

  actionIsUnseen({ timestamp }: ActivityAction): boolean {
    const { activityListViewed } = seenActivity();
    return !activityListViewed || timestamp >= activityListViewed;
  }

  actionIsUnnotified({ timestamp }: ActivityAction): boolean {
    const { activityListNotified } = seenActivity();
    return !activityListNotified || timestamp >= activityListNotified;
  }

  async focusThread(threadId: string): Promise<void> {
    AppEnv.displayWindow();
    PopoverStore.closeUnlessUnsaved();
    const thread = await DatabaseStore.find<Thread>(Thread, threadId);
    if (!thread) {
      const problem = `ActivityEventStore::focusThread: Can't find thread: ${threadId}`;
      AppEnv.reportError(new Error(problem));
      void AppEnv.showErrorDialog(localized("Can't find the selected thread in your mailbox"));
      return;
    }
    Actions.ensureCategoryIsFocused('sent', FocusedPerspectiveStore.sidebarAccountIds());
    Actions.setFocus({ collection: 'thread', item: thread });
  }

  private noteViewed(): void {
    seenActivity().activityListViewed = Date.now() / 1000;
    AppEnv.saveWindowState();
    this.unseen = 0;
    this.trigger();
  }

  private update(): void {
    const accountIds = FocusedPerspectiveStore.sidebarAccountIds();
    const repeats = AppEnv.config.get(REPEATS_SETTING) !== false;
    const all = (this.messages ?? [])
      .filter(({ accountId }) => accountIds.includes(accountId))
      .flatMap(message => actionsOf(message, repeats));
    this.latest = all
      .toSorted((one, other) => other.timestamp - one.timestamp)
      .slice(0, MOST_ACTIONS);
    this.unseen = all.filter(action => this.actionIsUnseen(action)).length;
    if (!this.messages) return;
    for (const action of this.latest) {
      if (this.actionIsUnseen(action) && this.actionIsUnnotified(action)) this.notify(action);
    }
    seenActivity().activityListNotified = Date.now() / 1000;
    AppEnv.saveWindowState();
    this.trigger();
  }

  private notify({ threadId, pluginId, title: subject, recipient }: ActivityAction): void {
    const { title, announcement, notificationInterval } = configForPluginId(pluginId);
    const key = `${pluginId} ${threadId}`;
    const last = this.notifiedAt.get(key);
    if (last !== undefined && performance.now() - last < notificationInterval) return;
    this.notifiedAt.set(key, performance.now());
    const name = recipient?.displayName() ?? localized('Someone');
    void NativeNotifications.displayNotification({
      title,
      subtitle: announcement(name, subject),
      tag: pluginId,
      canReply: false,
      onActivate: () => void this.focusThread(threadId),
    });
  }
}

export const ActivityEventStore = new ActivityEventStoreClass();

function seenActivity(): SeenActivity {
  return AppEnv.savedState as SeenActivity;
}
