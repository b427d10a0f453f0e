import { Actions, type Message } from 'quenby-exports';
import { RetinaImg } from 'quenby-component-kit';
import type { MouseEvent } from 'react';
import { openTrackingOf } from './open-tracking-metadata';
import { OpenTrackingMessagePopover } from './open-tracking-message-popover';
import { shortOpensText } from './opens-text';

/** Beside the time of a message: how often it has been opened. */
export function OpenTrackingMessageStatus({ message }: { readonly message: Message }) {
  const metadata = openTrackingOf(message);
  const count = metadata?.open_count ?? null;
  if (!metadata || count === null) return null;
  const open = (event: MouseEvent) => {
    // The popover has the focus now, and closes when that leaves it.
    event.preventDefault();
    Actions.openPopover(<OpenTrackingMessagePopover message={message} openMetadata={metadata} />, {
      originRect: event.currentTarget.getBoundingClientRect(),
      direction: 'down',
    });
  };
  return (
    <span
      className={`open-tracking-message-status ${count > 0 ? 'opened' : 'unopened'}`}
      onMouseDown={count > 0 ? open : undefined}
    >
      <RetinaImg
        url="quenby://open-tracking/assets/InMessage-opened@2x.png"
        mode={RetinaImg.Mode.ContentIsMask}
      />
      {'\u00a0\u00a0'}
      {shortOpensText(count)}
    </span>
  );
}
OpenTrackingMessageStatus.displayName = 'OpenTrackingMessageStatus';
OpenTrackingMessageStatus.containerRequired = false;
