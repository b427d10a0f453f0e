/** A notification that a window wants shown. */
export interface NotificationRequest {
  readonly id: string;
  readonly title?: string;
  readonly subtitle?: string;
  readonly body?: string;
  readonly tag?: string;
  /** The path of a picture; the program's own icon without it. */
  readonly icon?: string;
  readonly threadId?: string;
  readonly messageId?: string;
  /** macOS only, like the buttons. */
  readonly hasReply?: boolean;
  readonly replyPlaceholder?: string;
  readonly actions?: readonly NotificationAction[];
  /** Windows only: a document takes the place of everything above. */
  readonly toastXml?: string;
  /** Linux only. */
  readonly urgency?: 'low' | 'normal' | 'critical';
  readonly timeoutType?: 'default' | 'never';
}

export interface NotificationAction {
  readonly type: 'button';
  readonly text: string;
}

interface AboutNotification {
  readonly id: string;
  readonly threadId?: string;
  readonly messageId?: string;
}

/** What all windows hear of a notification, by channel. Only the one that asked for it knows its id. */
export type NotificationNews = {
  'notification:clicked': AboutNotification;
  'notification:replied': AboutNotification & { readonly reply: string };
  'notification:action': AboutNotification & { readonly actionIndex: number };
  'notification:closed': Pick<AboutNotification, 'id'>;
};

/** What the person did with a notification. */
export interface NotificationActivation {
  readonly activationType: 'clicked' | 'replied' | 'action';
  /** The text of a reply. */
  readonly response: string | null;
  /** The button that was pressed, by its place. */
  readonly actionIndex?: number;
}

export type OnActivate = (activation: NotificationActivation) => void;

/** A notification that was shown. */
export interface NotificationHandle {
  readonly id: string;
  close(): void;
}
