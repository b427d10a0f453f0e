import { CalendarEventPopover } from 'quenby-component-kit';
import {
  Actions,
  CalendarView,
  type Account,
  type Calendar,
  type EventOccurrence,
} from 'quenby-exports';

/** Beside the event's box; nothing where it has none. */
export function openEvent(event: EventOccurrence, view: CalendarView): void {
  // An event has a box on each of its days, and the first may be out of sight.
  const boxes = [...document.querySelectorAll(`[id="${CSS.escape(event.id)}"]`)];
  const box = boxes.find(each => each.matches(':hover, :focus')) ?? boxes[0];
  if (!box) return;
  const isDay = view === CalendarView.DAY;
  Actions.openPopover(<CalendarEventPopover event={event} />, {
    originRect: box.getBoundingClientRect(),
    // In the day's only column there is no room beside it.
    direction: isDay ? 'down' : 'right',
    fallbackDirection: isDay ? 'up' : 'left',
    closeOnAppBlur: false,
  });
}

interface Choice {
  readonly calendars: readonly Calendar[];
  readonly accounts: readonly Account[];
  readonly disabledCalendars: readonly string[];
}

/** Where the pointer is. */
export function openNewEvent(
  event: EventOccurrence,
  { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>,
  choice: Choice,
): void {
  Actions.openPopover(<CalendarEventPopover event={event} isNewEvent {...choice} />, {
    originRect: { left: clientX - 1, top: clientY - 1, width: 2, height: 2 },
    direction: 'right',
    fallbackDirection: 'left',
    closeOnAppBlur: false,
  });
}
