import { isRTL, type CalendarView, type EventOccurrence } from 'quenby-exports';
import { useRef, useState } from 'react';
import type { EventTimes, TimeOperation } from './event-changes';
import { timesAfterKey, type ArrowDirection } from './keyboard-changes';
import { useStableCallbacks } from './use-stable-callbacks';

interface KeysOfCalendar {
  readonly view: CalendarView;
  /** The one that the arrow keys move. Undefined where there is none, or none that can be changed. */
  readonly latestEvent: () => EventOccurrence | undefined;
  readonly change: (
    event: EventOccurrence,
    times: EventTimes,
    operation: TimeOperation,
  ) => Promise<void>;
  readonly remove: () => void;
}

const DIRECTIONS: readonly ArrowDirection[] = ['up', 'down', 'left', 'right'];

/** Commands that are heard while the focus is in the calendar: a popover's fields keep their keys. */
export function useCalendarKeys({ view, latestEvent, change, remove }: KeysOfCalendar) {
  const changes = useRef({ last: Promise.resolve(), count: 0 }).current;

  // Keys come quicker than changes are made, and each begins where the last one has ended.
  const press = (operation: TimeOperation, direction: ArrowDirection) => {
    if (changes.count > 0 && asksFirst(latestEvent())) return;
    changes.count += 1;
    changes.last = changes.last
      .then(async () => {
        const event = latestEvent();
        const times = event && timesAfterKey(event, view, operation, meantBy(direction));
        if (times) await change(event, times, operation);
      })
      .finally(() => (changes.count -= 1));
  };

  const stable = useStableCallbacks({ press, remove });
  const [handlers] = useState(() => {
    const arrows = DIRECTIONS.flatMap(direction => [
      [`calendar:move-event-${direction}`, () => stable.press('move', direction)],
      [`calendar:resize-event-${direction}`, () => stable.press('resize', direction)],
    ]);
    return { 'core:remove-from-view': () => stable.remove(), ...Object.fromEntries(arrows) };
  });
  return handlers;
}

/** The next day may lie to the left. */
function meantBy(direction: ArrowDirection): ArrowDirection {
  if (!isRTL || direction === 'up' || direction === 'down') return direction;
  return direction === 'left' ? 'right' : 'left';
}

/** Whether all dates are meant: a key that is held down would ask it again and again. */
const asksFirst = (event: EventOccurrence | undefined) =>
  event !== undefined && event.isRecurring && !event.isException;
