import { Tracking, type Contact, type Message, type TrackingEvent } from 'quenby-exports';
import { LINK_TRACKING_ID, OPEN_TRACKING_ID, type TrackingPluginId } from './plugin-helpers';

/** Somebody has opened a message, or followed one of its links. */
export interface ActivityAction {
  readonly messageId: string;
  readonly threadId: string;
  /** The subject, or the link. */
  readonly title: string;
  readonly recipient: Contact | undefined;
  readonly pluginId: TrackingPluginId;
  /** In Unix seconds. */
  readonly timestamp: number;
}

interface RecordedEvent {
  readonly title: string;
  readonly event: TrackingEvent;
}

interface Opens {
  readonly open_count?: number | null;
  readonly open_data?: readonly TrackingEvent[];
}

interface Clicks {
  readonly links?: readonly {
    readonly url: string;
    readonly title?: string;
    readonly click_data?: readonly TrackingEvent[];
  }[];
}

/** What the readers of a message did, `repeats` also again and again. */
export function actionsOf(message: Message, repeats: boolean): ActivityAction[] {
  return [
    ...actionsFor(message, OPEN_TRACKING_ID, opensOf(message), repeats),
    ...actionsFor(message, LINK_TRACKING_ID, clicksOf(message), repeats),
  ];
}

function opensOf(message: Message): readonly RecordedEvent[] {
  const opens = message.metadataForPluginId<Opens>(OPEN_TRACKING_ID);
  if (!opens?.open_count) return [];
  return (opens.open_data ?? []).map(event => ({ title: message.subject ?? '', event }));
}

function clicksOf(message: Message): readonly RecordedEvent[] {
  const links = message.metadataForPluginId<Clicks>(LINK_TRACKING_ID)?.links ?? [];
  return links.flatMap(({ url, title, click_data = [] }) =>
    click_data.map(event => ({ title: title || url, event })),
  );
}

function actionsFor(
  { id, threadId, to, cc, bcc }: Message,
  pluginId: TrackingPluginId,
  events: readonly RecordedEvent[],
  repeats: boolean,
): readonly ActivityAction[] {
  const recipients = [...to, ...cc, ...bcc];
  const actions = events.map(({ title, event: { recipient, timestamp } }) => ({
    messageId: id,
    threadId,
    title,
    recipient: Tracking.pluckByEmail(recipients, recipient),
    pluginId,
    timestamp,
  }));
  return repeats ? actions : firstOfEach(actions);
}

/** The earliest for each title and recipient. */
function firstOfEach(actions: readonly ActivityAction[]): readonly ActivityAction[] {
  const seen = new Set<string>();
  return actions
    .toSorted((one, other) => one.timestamp - other.timestamp)
    .filter(({ title, recipient }) => {
      const key = JSON.stringify([title, recipient?.email]);
      return !seen.has(key) && seen.add(key);
    });
}
