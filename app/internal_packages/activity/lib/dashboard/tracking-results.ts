import type { Message } from 'quenby-exports';
import { LINK_TRACKING_ID, OPEN_TRACKING_ID } from '../plugin-helpers';

interface OpenTrackingValue {
  readonly open_count?: number | null;
}

interface LinkTrackingValue {
  readonly tracked?: boolean;
  readonly links?: readonly { readonly click_count?: number }[];
}

/** How often a message was opened; null when nobody recorded that. */
export function opensOf(message: Message): number | null {
  const value = message.metadataForPluginId<OpenTrackingValue>(OPEN_TRACKING_ID);
  return value ? (value.open_count ?? 0) : null;
}

/** How often its links were followed, all together; null when nobody recorded that. */
export function clicksOf(message: Message): number | null {
  const value = message.metadataForPluginId<LinkTrackingValue>(LINK_TRACKING_ID);
  if (!value?.tracked || !Array.isArray(value.links)) return null;
  return value.links.reduce((sum, { click_count = 0 }) => sum + click_count, 0);
}
