import type { NotificationRequest } from '../platform/notifications';
import { formatSenderList } from './sender-list';

type ToastContent = Pick<
  NotificationRequest,
  'id' | 'title' | 'subtitle' | 'body' | 'threadId' | 'messageId' | 'actions'
>;
type Attributes = Readonly<Record<string, string>>;

const IN_WINDOWS = { activationType: 'protocol' };

/** The document from which Windows draws a notification. What is pressed comes back as an address. */
export function buildWindowsToastXml(toast: ToastContent): string {
  const { title, subtitle, body, threadId, actions = [] } = toast;
  const buttons = actions.map(({ text }, index) => {
    const address = `${addressOf('notification-action', toast)}&actionIndex=${index}`;
    return element('action', { content: text, arguments: address, ...IN_WINDOWS });
  });
  const launch = addressOf('notification-click', toast);
  return element('toast', { launch, ...IN_WINDOWS, group: `thread-${threadId || 'default'}` }, [
    texts(title, subtitle, body),
    SILENT,
    ...(buttons.length > 0 ? [element('actions', {}, buttons)] : []),
  ]);
}

export function buildWindowsSummaryToastXml(
  id: string,
  count: number,
  senders: readonly string[],
): string {
  const launch = addressOf('notification-click', { id });
  return element('toast', { launch, ...IN_WINDOWS }, [
    texts(`${count} new messages`, formatSenderList(senders), 'Click to view your inbox'),
    SILENT,
    element('actions', {}, [
      element('action', { content: 'View Inbox', arguments: launch, ...IN_WINDOWS }),
      element('action', { content: 'Dismiss', arguments: 'dismiss', activationType: 'system' }),
    ]),
  ]);
}

const SILENT = '<audio silent="true"></audio>';

function texts(title = '', subtitle = '', body = ''): string {
  const lines = [
    element('text', { 'hint-maxLines': '1' }, [escaped(title)]),
    ...(subtitle ? [element('text', {}, [escaped(subtitle)])] : []),
    ...(body ? [element('text', { 'hint-style': 'captionSubtle' }, [escaped(body)])] : []),
  ];
  return element('visual', {}, [element('binding', { template: 'ToastGeneric' }, lines)]);
}

function addressOf(
  host: string,
  { id, threadId = '', messageId = '' }: Pick<ToastContent, 'id' | 'threadId' | 'messageId'>,
): string {
  return `quenby://${host}?${new URLSearchParams({ id, threadId, messageId })}`;
}

/** @param content finished text and elements */
function element(name: string, attributes: Attributes, content: readonly string[] = []): string {
  const written = Object.entries(attributes).map(
    ([key, value]) => ` ${key}="${escaped(value).replaceAll('"', '&quot;')}"`,
  );
  return `<${name}${written.join('')}>${content.join('')}</${name}>`;
}

function escaped(text: string): string {
  // Not even as a reference may a document hold these signs, and subjects come from strangers.
  const allowed = text.replace(/[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/g, '');
  return allowed.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}
