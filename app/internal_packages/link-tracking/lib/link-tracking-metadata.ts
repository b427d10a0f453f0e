import { Tracking, type Message, type TrackingEvent } from 'quenby-exports';

/** What a message keeps about the links that its readers have followed. */
export interface LinkTrackingMetadata {
  readonly tracked?: true;
  /** Names the message to the hosted service. */
  readonly tracking_token?: string;
  /** The draft that it was sent as. */
  readonly uid?: string;
  readonly links?: readonly TrackedLink[];
}

export interface TrackedLink {
  /** Where it leads, as the sender wrote it. */
  readonly url: string;
  /** Where it leads in the recipients' copies, without saying whose copy it is. */
  readonly redirect_url: string;
  /** Counted by the hosted service. */
  readonly click_count: number;
  readonly click_data: readonly TrackingEvent[];
}

export function linkTrackingOf(message: Message): LinkTrackingMetadata | null {
  return message.metadataForPluginId<LinkTrackingMetadata>(Tracking.LINK_TRACKING_ID);
}
