/*
 * Draws a toolbar button that opens QuickEventPopover below itself. A click and the command
 * "core:add-item" both go through the same function, so the box appears at the button even when it
 * is opened by key.
 */
import { BindGlobalCommands, RetinaImg } from 'quenby-component-kit';
import { Actions, localized } from 'quenby-exports';
import { useRef } from 'react';
import { QuickEventPopover } from './quick-event-popover';

/** Opens the box in which an event is made from a phrase. */
export function QuickEventButton() {
  const button = useRef<HTMLButtonElement>(null);
  const open = () => {
    // Measured at each opening, because the button may have moved since it was drawn.
    const originRect = button.current!.getBoundingClientRect();
    Actions.openPopover(<QuickEventPopover />, { originRect, direction: 'down' });
  };
  const title = localized('Create new event');
  return (
    <BindGlobalCommands commands={{ 'core:add-item': open }}>
      <button
        ref={button}
        type="button"
        className="btn btn-toolbar quick-event-button"
        tabIndex={-1}
        title={title}
        aria-label={title}
        onClick={event => {
          // Keeps the click from handlers on the elements around the button.
          event.stopPropagation();
          open();
        }}
      >
        <RetinaImg name="toolbar-compose.png" mode={RetinaImg.Mode.ContentIsMask} />
      </button>
    </BindGlobalCommands>
  );
}
QuickEventButton.displayName = 'QuickEventButton';
