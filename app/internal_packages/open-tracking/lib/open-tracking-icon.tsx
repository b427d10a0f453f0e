import { Actions, localized, type Message, type Thread } from 'quenby-exports';
import { RetinaImg } from 'quenby-component-kit';
import type { KeyboardEvent, SyntheticEvent } from 'react';
import { openTrackingOf } from './open-tracking-metadata';
import { OpenTrackingMessagePopover } from './open-tracking-message-popover';
import { opensText } from './opens-text';

/** As the thread list gives them to what stands in its rows. */
interface ListedThread extends Thread {
  readonly __messages?: readonly Message[];
}

/** In a row of the thread list: whether the last message of the conversation has been opened. */
export function OpenTrackingIcon({ thread }: { readonly thread: ListedThread }) {
  const message = thread.__messages?.findLast(({ draft }) => !draft);
  const metadata = message && openTrackingOf(message);
  const count = metadata?.open_count ?? null;
  if (!message || !metadata || count === null) return <div className="open-tracking-icon" />;

  const picture = (
    <RetinaImg
      url="quenby://open-tracking/assets/icon-tracking-opened@2x.png"
      mode={RetinaImg.Mode.ContentIsMask}
    />
  );
  if (count === 0) {
    const title = localized('This message has not been opened');
    return (
      <div className="open-tracking-icon unopened" title={title} aria-label={title}>
        {picture}
      </div>
    );
  }
  const title = opensText(count);
  const open = (event: SyntheticEvent) => {
    // The row below would open the conversation.
    event.stopPropagation();
    // The popover has the focus now, and closes when that leaves it.
    event.preventDefault();
    Actions.openPopover(<OpenTrackingMessagePopover message={message} openMetadata={metadata} />, {
      originRect: event.currentTarget.getBoundingClientRect(),
      direction: 'down',
    });
  };
  const openByKey = (event: KeyboardEvent) => {
    if (['Enter', ' '].includes(event.key)) open(event);
  };
  return (
    <div
      className="open-tracking-icon opened"
      role="button"
      tabIndex={0}
      title={title}
      aria-label={title}
      onMouseDown={open}
      onKeyDown={openByKey}
    >
      {picture}
    </div>
  );
}
OpenTrackingIcon.displayName = 'OpenTrackingIcon';
OpenTrackingIcon.containerRequired = false;
