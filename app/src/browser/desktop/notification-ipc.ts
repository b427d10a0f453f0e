import type {
  DesktopHost,
  NotificationEvents,
  NotificationOptions,
} from '../../../../host/contract';
import { isLinux, isMac, isWindows } from '../../platform/current-platform';
import type { NotificationNews, NotificationRequest } from '../../platform/notifications';
import { ClientPages } from '../client-pages';
import { doNotDisturbOf } from './do-not-disturb';
import { notificationIcon, validateIconPath } from './notification-icon';

interface Surroundings {
  readonly host: Pick<DesktopHost, 'onPage' | 'onPageSync' | 'notifications'>;
  readonly resourcePath: string;
  readonly desktopName: string;
  sendToAllWindows<Channel extends keyof NotificationNews>(
    channel: Channel,
    news: NotificationNews[Channel],
  ): void;
  /** Draws attention to the main window, on Windows. */
  flashFrame?(): void;
}

/** Windows reports a click beside the address that it opens for the same click. */
const ADDRESS_MAY_FOLLOW_MS = 1500;
const REMEMBERED_ADDRESSES = 10;

/** Shows the notifications of all windows, and tells these what the person does with them. */
export class NotificationService {
  private readonly activeNotifications = new Map<string, { close(): void }>();
  /** Those for which Windows has opened an address, the newest first. */
  private handledWindowsToastXMLProtocolActionsForIds: readonly string[] = [];
  private readonly ownIcon: Promise<string | undefined>;
  private hasWarned = false;

  constructor(private readonly surroundings: Surroundings) {
    this.ownIcon = notificationIcon(surroundings.desktopName, surroundings.resourcePath);
  }

  registerNotificationIPCHandlers(): void {
    const { host } = this.surroundings;
    const quiet = doNotDisturbOf(host.notifications);
    const pages = new ClientPages(host);
    pages.answer('notification:display', (_window, request) => this.displayNotification(request));
    pages.answer('notification:close', (_window, id) => this.closeNotification(id));
    pages.answer('notification:do-not-disturb', () => quiet.getDoNotDisturb());
  }

  /** Windows reports what is pressed in a notification by opening an address. */
  handleWindowsToastXMLProtocolAction(host: string, searchParams: URLSearchParams): void {
    const part = (name: string) => searchParams.get(name) ?? '';
    const id = part('id');
    const news = { id, threadId: part('threadId'), messageId: part('messageId') };
    const handled = [id, ...this.handledWindowsToastXMLProtocolActionsForIds];
    this.handledWindowsToastXMLProtocolActionsForIds = handled.slice(0, REMEMBERED_ADDRESSES);
    const { sendToAllWindows } = this.surroundings;
    if (host === 'notification-click') {
      sendToAllWindows('notification:clicked', news);
    } else if (host === 'notification-action') {
      const actionIndex = parseInt(part('actionIndex'), 10);
      sendToAllWindows('notification:action', { ...news, actionIndex });
    }
  }

  private async displayNotification(request: NotificationRequest): Promise<string | null> {
    const { host, resourcePath, flashFrame } = this.surroundings;
    const icon = request.icon ? validateIconPath(request.icon, resourcePath) : await this.ownIcon;
    const events = this.eventsOf(request);
    const shown = await host.notifications.show({ ...contentOf(request), icon }, events);
    if (!shown) {
      if (!this.hasWarned) console.warn('Notifications are not supported on this system');
      this.hasWarned = true;
      return null;
    }
    this.hasWarned = false;
    this.activeNotifications.set(request.id, shown);
    flashFrame?.();
    return request.id;
  }

  private closeNotification(id: string): void {
    this.activeNotifications.get(id)?.close();
    this.activeNotifications.delete(id);
  }

  private eventsOf({ id, threadId, messageId }: NotificationRequest): NotificationEvents {
    const { sendToAllWindows } = this.surroundings;
    const news = { id, threadId, messageId };
    const clicked = () => sendToAllWindows('notification:clicked', news);
    return {
      clicked: isWindows() ? () => this.unlessHandled(id, clicked) : clicked,
      replied: reply => sendToAllWindows('notification:replied', { ...news, reply }),
      pressed: actionIndex => sendToAllWindows('notification:action', { ...news, actionIndex }),
      failed: error => console.error('Notification failed:', error),
      closed: () => {
        this.activeNotifications.delete(id);
        sendToAllWindows('notification:closed', { id });
      },
    };
  }

  private unlessHandled(id: string, clicked: () => void): void {
    setTimeout(() => {
      if (!this.handledWindowsToastXMLProtocolActionsForIds.includes(id)) clicked();
    }, ADDRESS_MAY_FOLLOW_MS);
  }
}

/** What the system is asked to show. Only macOS has a line for the subtitle. */
function contentOf(request: NotificationRequest): Omit<NotificationOptions, 'icon'> {
  const { title = '', subtitle, body, toastXml, urgency, timeoutType } = request;
  const content = { title, body: subtitle || body || '' };
  if (isMac()) {
    const { hasReply, replyPlaceholder, actions = [] } = request;
    return {
      ...content,
      ...(subtitle && body && { subtitle, body }),
      ...(hasReply && { hasReply, replyPlaceholder: replyPlaceholder || 'Reply...' }),
      ...(actions.length > 0 && { actions }),
    };
  }
  if (isWindows()) return { ...content, ...(toastXml ? { toastXml } : { timeoutType }) };
  return isLinux() ? { ...content, urgency, timeoutType } : content;
}
