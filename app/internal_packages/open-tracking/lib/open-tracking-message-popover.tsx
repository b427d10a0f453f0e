import { localized, type Message, withColon } from 'quenby-exports';
import { TrackingEvents } from 'quenby-component-kit';
import type { OpenTrackingMetadata } from './open-tracking-metadata';

interface OpenTrackingMessagePopoverProps {
  readonly message: Message;
  readonly openMetadata: OpenTrackingMetadata;
}

/** Who has opened a message, and when. */
export function OpenTrackingMessagePopover({
  message,
  openMetadata,
}: OpenTrackingMessagePopoverProps) {
  return (
    <TrackingEvents
      className="open-tracking-message-popover"
      title={withColon(localized('Opened by'))}
      message={message}
      events={openMetadata.open_data ?? []}
    />
  );
}
OpenTrackingMessagePopover.displayName = 'OpenTrackingMessagePopover';
