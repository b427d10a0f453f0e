import { textOf } from '../http/body';

/** Somebody has opened a message, or followed a link of it. */
export interface TrackingEvent {
  readonly recipient?: string;
  /** Unix seconds. */
  readonly timestamp: number;
}

interface MarkedLink {
  readonly url: string;
  readonly click_count: number;
  readonly click_data: readonly TrackingEvent[];
}

/** What a message keeps about who reads it: "open-tracking" has the first two, "link-tracking" the links. */
export interface MarkedValue {
  readonly tracking_token?: string;
  readonly open_count?: number;
  readonly open_data?: readonly TrackingEvent[];
  readonly links?: readonly MarkedLink[];
  readonly [key: string]: unknown;
}

/** What a client says, as far as can be counted on it: anybody can send anything. */
export function soundValue(value: Readonly<Record<string, unknown>> | null): MarkedValue | null {
  if (!value) return null;
  const { tracking_token, open_count, open_data, links, ...others } = value;
  return {
    ...others,
    ...(typeof tracking_token === 'string' && { tracking_token }),
    ...(open_count !== undefined && { open_count: Number(open_count) || 0 }),
    ...(open_data !== undefined && { open_data: objectsIn<TrackingEvent>(open_data) }),
    ...(links !== undefined && { links: objectsIn<MarkedLink>(links).map(soundLink) }),
  };
}

function soundLink({ url, click_count, click_data, ...others }: MarkedLink): MarkedLink {
  return {
    ...others,
    url: textOf(url),
    click_count: Number(click_count) || 0,
    click_data: objectsIn(click_data),
  };
}

function objectsIn<Item>(value: unknown): readonly Item[] {
  if (!Array.isArray(value)) return [];
  return value.filter(item => typeof item === 'object' && item !== null) as Item[];
}

export const MARKING_PACKAGES: readonly string[] = ['open-tracking', 'link-tracking'];

/** The whole value travels with each change. Beyond so many, only the count goes on. */
const MOST_EVENTS = 1000;

export function withOpening(value: MarkedValue, event: TrackingEvent): MarkedValue {
  const { open_count = 0, open_data = [] } = value;
  return { ...value, open_count: open_count + 1, open_data: withEvent(value, open_data, event) };
}

export function withClick(value: MarkedValue, index: number, event: TrackingEvent): MarkedValue {
  const links = (value.links ?? []).map((link, place) =>
    place === index
      ? {
          ...link,
          click_count: link.click_count + 1,
          click_data: withEvent(value, link.click_data, event),
        }
      : link,
  );
  return { ...value, links };
}

function withEvent(
  { open_data = [], links = [] }: MarkedValue,
  events: readonly TrackingEvent[],
  event: TrackingEvent,
): readonly TrackingEvent[] {
  const kept = open_data.length + links.reduce((sum, { click_data }) => sum + click_data.length, 0);
  return kept < MOST_EVENTS ? [...events, event] : events;
}

/** What comes from a client has not counted anything: a repeated send must not begin anew. */
export function keepCounts(told: MarkedValue | null, before: MarkedValue | null | undefined) {
  if (!told || !before || told.tracking_token !== before.tracking_token) return told;
  const { open_count, open_data, links } = before;
  return {
    ...told,
    ...(open_count !== undefined && { open_count, open_data }),
    ...(links && links.length === told.links?.length && { links }),
  };
}
