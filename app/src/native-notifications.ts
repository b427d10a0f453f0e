/*
 * Shows notifications through the desktop application or, in a browser, through the page. Both
 * display methods first ask whether the person wants quiet, then either hand over to the page or
 * send a request under a fresh id. The callback stays in this window, filed under that id, and
 * news from the application is matched to it by the id. The first activation, or the closing,
 * removes the callback.
 */
import { askApplication } from './platform/application-requests';
import { isBrowser, isMac, isWindows } from './platform/current-platform';
import { ipcBridge } from './platform/ipc';
import type {
  NotificationAction,
  NotificationActivation,
  NotificationHandle,
  NotificationNews,
  NotificationRequest,
  OnActivate,
} from './platform/notifications';
import { displayBrowserNotification } from './platform/page-notification';
import { formatSenderList } from './services/sender-list';
import { buildWindowsSummaryToastXml, buildWindowsToastXml } from './services/windows-toast';

export interface NotificationOptions {
  readonly title?: string;
  readonly subtitle?: string;
  readonly body?: string;
  readonly tag?: string;
  /** Offers to answer in the notification itself, where the system can do that. */
  readonly canReply?: boolean;
  readonly replyPlaceholder?: string;
  readonly actions?: readonly NotificationAction[];
  readonly threadId?: string;
  readonly messageId?: string;
  readonly onActivate?: OnActivate;
}

export interface SummaryOptions {
  readonly count: number;
  readonly senders?: readonly string[];
  readonly onActivate?: OnActivate;
}

/** The desktop's notifications, or the browser's. What the person does with one is told once. */
class NativeNotificationsClass {
  /**
   * Waiting callbacks by notification id. An entry goes when the notification is activated or
   * closed, or when showing it fails, so the map holds only those that may still be heard of.
   */
  private readonly callbacks = new Map<string, OnActivate>();
  private isListening = false;

  /** Whether the person wants quiet. */
  async doNotDisturb(): Promise<boolean> {
    // In a browser the application is not asked, and the answer is false.
    return !isBrowser() && askApplication('notification:do-not-disturb');
  }

  /** Null when nothing was shown. */
  async displayNotification(options: NotificationOptions): Promise<NotificationHandle | null> {
    if (await this.doNotDisturb()) return null;
    const { title, subtitle, body, tag, threadId, messageId, onActivate = () => {} } = options;
    if (isBrowser()) {
      // The page is given no reply, actions or message id.
      return displayBrowserNotification({ title, subtitle, body, tag, threadId, onActivate });
    }
    const id = crypto.randomUUID();
    const request = { id, title, subtitle, body, tag, threadId, messageId };
    // answersFor gives back only the extra fields, so onActivate stays out of the request that is
    // sent.
    return this.request(
      { ...request, ...answersFor({ ...request, ...options }) },
      onActivate,
      'Failed to display notification:',
    );
  }

  /** One notification for many messages. */
  async displaySummaryNotification({
    count,
    senders = [],
    onActivate = () => {},
  }: SummaryOptions): Promise<NotificationHandle | null> {
    if (await this.doNotDisturb()) return null;
    const title = `${count} new messages`;
    // Without senders the subtitle is undefined and not a blank line.
    const subtitle = formatSenderList(senders) || undefined;
    const tag = 'unread-summary';
    if (isBrowser()) return displayBrowserNotification({ title, subtitle, tag, onActivate });
    const id = crypto.randomUUID();
    const toastXml = isWindows() ? buildWindowsSummaryToastXml(id, count, senders) : undefined;
    return this.request(
      { id, title, subtitle, body: 'Click to view your inbox', tag, toastXml },
      onActivate,
      'Failed to display summary notification:',
    );
  }

  private async request(
    request: NotificationRequest,
    onActivate: OnActivate,
    failure: string,
  ): Promise<NotificationHandle | null> {
    const { id } = request;
    this.listen();
    // Filed before the request is sent, so that news arriving while it is still pending finds its
    // callback.
    this.callbacks.set(id, onActivate);
    try {
      await askApplication('notification:display', request);
    } catch (error) {
      console.error(failure, error);
      // Nothing was shown, so no news would ever remove this entry.
      this.callbacks.delete(id);
      return null;
    }
    return {
      id,
      close: () => {
        // Not awaited: the callback is dropped at once, and news that still arrives for this id is
        // ignored.
        void askApplication('notification:close', id);
        this.callbacks.delete(id);
      },
    };
  }

  /** Most windows never show a notification. */
  private listen(): void {
    // One set of listeners serves all later notifications, because the id in the news picks the
    // callback.
    if (this.isListening) return;
    this.isListening = true;
    onNews('notification:clicked', ({ id }) =>
      this.activate(id, { response: null, activationType: 'clicked' }),
    );
    onNews('notification:action', ({ id, actionIndex }) =>
      this.activate(id, { response: null, activationType: 'action', actionIndex }),
    );
    onNews('notification:replied', ({ id, reply }) =>
      this.activate(id, { response: reply, activationType: 'replied' }),
    );
    onNews('notification:closed', ({ id }) => this.callbacks.delete(id));
  }

  private activate(id: string, activation: NotificationActivation): void {
    const onActivate = this.callbacks.get(id);
    // Removed before the call, so the callback cannot run twice even if it throws. News with an
    // unknown id, such as one from another window, ends here without effect.
    this.callbacks.delete(id);
    onActivate?.(activation);
  }
}

export const NativeNotifications = new NativeNotificationsClass();

/** The ways to answer in the notification itself, as far as the system has them. */
function answersFor({
  canReply,
  replyPlaceholder,
  actions = [],
  ...request
}: NotificationRequest & NotificationOptions): Partial<NotificationRequest> {
  // A missing canReply or an empty list of actions adds no field at all, and an empty placeholder
  // gives way to 'Reply...'.
  if (isMac()) {
    return {
      ...(canReply && { hasReply: true, replyPlaceholder: replyPlaceholder || 'Reply...' }),
      ...(actions.length > 0 && { actions }),
    };
  }
  // With neither actions nor a reply to offer, the request carries no toastXml. Systems other than
  // these two get no extra fields.
  if (isWindows() && (actions.length > 0 || canReply)) {
    return { toastXml: buildWindowsToastXml({ ...request, actions }) };
  }
  return {};
}

/**
 * The channel name fixes the type of the news, so each listener can read only the fields its
 * channel has.
 */
function onNews<Channel extends keyof NotificationNews>(
  channel: Channel,
  listener: (news: NotificationNews[Channel]) => void,
) {
  ipcBridge.on(channel, (_event, news) => listener(news));
}
