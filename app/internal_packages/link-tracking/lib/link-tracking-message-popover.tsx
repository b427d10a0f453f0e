import { localized, type Message } from 'quenby-exports';
import { TrackingEvents } from 'quenby-component-kit';
import type { TrackedLink } from './link-tracking-metadata';

interface LinkTrackingMessagePopoverProps {
  readonly message: Message;
  readonly linkMetadata: TrackedLink;
}

/** Who has followed a link, and when. */
export function LinkTrackingMessagePopover({
  message,
  linkMetadata,
}: LinkTrackingMessagePopoverProps) {
  return (
    <TrackingEvents
      className="link-tracking-message-popover"
      title={localized('Clicked by:')}
      message={message}
      events={linkMetadata.click_data}
    />
  );
}
LinkTrackingMessagePopover.displayName = 'LinkTrackingMessagePopover';
