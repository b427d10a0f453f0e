/*
 * Draws one day of the month grid: its number, a line for each event that fits, and a button that
 * counts the rest. The cell's height gives the number of lines, and chipsOf puts the events in
 * order and chooses among them. Each chosen one becomes a MonthViewEvent, marked as selected,
 * focused or dragged by comparing occurrence keys. Gestures on events go straight to the handlers
 * from the props, while the number and the count both lead to onDayClick.
 */
import { localized, occurrenceKey, type EventOccurrence } from 'quenby-exports';
import type { MouseEvent } from 'react';
import { isDragPreview } from './calendar-drag-types';
import { timeContainer } from './calendar-event-container';
import type { CalendarViewProps } from './calendar-views';
import { dayStart, unixOf } from './grid-days';
import { MonthViewEvent } from './month-view-event';

interface MonthViewDayCellProps extends Pick<
  CalendarViewProps,
  | 'focusedEvent'
  | 'selectedEvents'
  | 'dragState'
  | 'readOnlyCalendarIds'
  | 'onEventClick'
  | 'onEventDoubleClick'
  | 'onEventFocused'
  | 'onEventDragStart'
> {
  /**
   * Has to be local midnight, because the cell's time range begins at exactly this moment.
   */
  readonly day: Date;
  /** Those of the day, in any order. */
  readonly events: readonly EventOccurrence[];
  readonly isToday: boolean;
  readonly isInMonth: boolean;
  /** In pixels. */
  readonly height: number;
  readonly onDayClick: (day: Date) => void;
}

/**
 * Holds in tall cells too, however many lines they have.
 */
const MOST_CHIPS = 5;
/**
 * With the height of a line below, a cell of 138 pixels has (138 - 28) / 22 = 5 lines.
 */
const HEADER_HEIGHT = 28;
const LINE_HEIGHT = 22;

/** A day of the month, with as many of its events as there is room for. */
export function MonthViewDayCell(props: MonthViewDayCellProps) {
  const { day, events, isToday, isInMonth, height, onDayClick } = props;
  const { dragState, readOnlyCalendarIds } = props;
  // Keys are compared and not objects, since the focused event may be a copy of the one in the
  // list.
  const focused = props.focusedEvent && occurrenceKey(props.focusedEvent);
  const selected = new Set(props.selectedEvents.map(occurrenceKey));
  const dragged = dragState && occurrenceKey(dragState.event);
  // Negative while the grid has not been measured: a height of 0 gives -2, for which chipsOf shows
  // nothing.
  const lines = Math.floor((height - HEADER_HEIGHT) / LINE_HEIGHT);
  const { shown, hiddenCount } = chipsOf(events, lines, focused);

  const classes = ['month-view-day', isToday && 'today', !isInMonth && 'other-month'];
  const openDay = (mouseEvent: MouseEvent) => {
    // Without this the click would bubble on to handlers of the elements around the button.
    mouseEvent.stopPropagation();
    onDayClick(day);
  };
  return (
    <div
      className={classes.filter(Boolean).join(' ')}
      {...timeContainer('month-cell', unixOf(day), unixOf(dayStart(day, 1)) - 1)}
    >
      <button type="button" className="day-number" onClick={openDay}>
        {day.getDate()}
      </button>
      {shown.map(event => {
        const key = occurrenceKey(event);
        return (
          <MonthViewEvent
            key={event.id}
            event={event}
            selected={selected.has(key)}
            focused={key === focused}
            isDragging={key === dragged}
            isCalendarReadOnly={readOnlyCalendarIds.has(event.calendarId)}
            onClick={props.onEventClick}
            onDoubleClick={props.onEventDoubleClick}
            onFocused={props.onEventFocused}
            onDragStart={props.onEventDragStart}
          />
        );
      })}
      {hiddenCount > 0 && (
        <button
          type="button"
          className="more-events"
          aria-label={localized('+%@ more', hiddenCount)}
          onClick={openDay}
        >
          <span className="in-words">{localized('+%@ more', hiddenCount)}</span>
          <span className="in-short">+{hiddenCount}</span>
        </button>
      )}
    </div>
  );
}

/** All of a day's events, or the first ones where one line less says how many are missing. */
export function chipsOf(
  events: readonly EventOccurrence[],
  lines: number,
  focusedKey?: string | null,
): { shown: readonly EventOccurrence[]; hiddenCount: number } {
  // Sorts a copy, as the list belongs to the caller.
  const ordered = events.toSorted(inOrder);
  // Where all fit, no line is set aside for the count: five events in five lines are all shown.
  if (ordered.length <= Math.min(MOST_CHIPS, lines)) return { shown: ordered, hiddenCount: 0 };
  // Six events in five lines show four and count two; in nine lines the upper limit shows five and
  // counts one. The lower limit matters because slice would take a negative number from the end of
  // the list.
  const count = Math.max(0, Math.min(MOST_CHIPS, lines - 1));
  const shown = ordered.slice(0, count);
  // Searched for only behind the cut, so a focused event that is shown anyway keeps its place.
  const focused = ordered.slice(count).find(event => occurrenceKey(event) === focusedKey);
  // It was asked for by name, so it takes the last place.
  if (focused && count > 0) shown[count - 1] = focused;
  // The focused event replaced another, so the length, and with it the count, is still right.
  return { shown, hiddenCount: ordered.length - shown.length };
}

/** Whole days first; what is being dragged comes last. */
function inOrder(one: EventOccurrence, other: EventOccurrence): number {
  // A difference of 0 passes on to the next rule, and events alike in all of them keep the order
  // they came in.
  return (
    Number(isDragPreview(one)) - Number(isDragPreview(other)) ||
    Number(other.isAllDay) - Number(one.isAllDay) ||
    one.start - other.start
  );
}
