import { Tracking, type Message, type TrackingEvent } from 'quenby-exports';

/** What a message keeps about who has opened it. */
export interface OpenTrackingMetadata {
  /** Counted by the hosted service. Without it there is nothing to tell yet. */
  readonly open_count?: number | null;
  readonly open_data?: readonly TrackingEvent[];
  /** Names the message to the service. */
  readonly tracking_token?: string;
  /** The draft that it was sent as. */
  readonly uid?: string;
}

export function openTrackingOf(message: Message): OpenTrackingMetadata | null {
  return message.metadataForPluginId<OpenTrackingMetadata>(Tracking.OPEN_TRACKING_ID);
}
