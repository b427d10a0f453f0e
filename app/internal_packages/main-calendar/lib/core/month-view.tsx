/*
 * Shows a month as whole weeks of day cells, below the names of the weekdays and a header for
 * turning the months. The focused moment determines the list of days, and that list determines the
 * time range subscribed to, the number of rows and the cells. Delivered events, together with the
 * preview of a drag, are shared out to the days by eventsOn. The measured height of the grid,
 * divided by the weeks, tells the cells how much room they have. Moment, selection and drag come
 * from the props, and changes to them go back through callbacks.
 */
import { HeaderControls, InjectedComponentSet, useToday } from 'quenby-component-kit';
import { CalendarView, DateUtils, localized, type EventOccurrence } from 'quenby-exports';
import { useEffect, useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { getEventsWithDragPreview } from './calendar-drag-utils';
import { CalendarEventContainer } from './calendar-event-container';
import type { CalendarViewProps } from './calendar-views';
import { dayStart, daysBetween, unixOf } from './grid-days';
import { weekStart } from './locale-week';
import { MonthViewDayCell } from './month-view-day-cell';
import { sameDayOfMonth } from './navigation';

const DAYS_IN_WEEK = 7;
const BANNER = { role: 'Calendar:Week:Banner' };
const title = new DateUtils.LocalDateFormat({ month: 'long', year: 'numeric' });

/** The weeks of a month, with up to five events a day. */
export function MonthView(props: CalendarViewProps) {
  const { focusedMoment, dragState, onChangeView, onChangeFocusedMoment } = props;
  const days = daysOfMonth(focusedMoment);
  const events = getEventsWithDragPreview(useEvents(props, days), dragState);
  const grid = useRef<HTMLDivElement>(null);
  const weekCount = days.length / DAYS_IN_WEEK;
  // February may need four rows and a long month six, so the same grid gives cells of different
  // heights.
  const weekHeight = useHeight(grid) / weekCount;
  const today = useToday();

  // From 31 March one step back gives the last day of February, and a step forward from there the
  // 28th or 29th of March, not the 31st.
  const turn = (step: 1 | -1) => () => onChangeFocusedMoment(sameDayOfMonth(focusedMoment, step));
  const openDay = (day: Date) => {
    // Moment and view are set in the same click, so the week that opens is the one with this day.
    onChangeFocusedMoment(day);
    onChangeView(CalendarView.WEEK);
  };
  return (
    <CalendarEventContainer {...props}>
      <InjectedComponentSet matching={BANNER} direction="row" height="auto" />
      <HeaderControls
        title={title.format(focusedMoment)}
        prevAction={turn(-1)}
        nextAction={turn(1)}
        onChangeView={onChangeView}
        disabledViewButton={CalendarView.MONTH}
      >
        <button
          type="button"
          className="btn today-button"
          onClick={() => onChangeFocusedMoment(new Date())}
        >
          {localized('Today')}
        </button>
      </HeaderControls>
      <div className="month-view-weekdays">
        {days.slice(0, DAYS_IN_WEEK).map(day => (
          <div key={day.getDay()}>{DateUtils.format(day, 'ddd')}</div>
        ))}
      </div>
      <div
        ref={grid}
        className="month-view-grid"
        style={{ gridTemplateRows: `repeat(${weekCount}, 1fr)` }}
      >
        {days.map(day => (
          <MonthViewDayCell
            key={day.getTime()}
            day={day}
            events={eventsOn(day, events)}
            isToday={day.getTime() === today}
            isInMonth={day.getMonth() === focusedMoment.getMonth()}
            height={weekHeight}
            onDayClick={openDay}
            focusedEvent={props.focusedEvent}
            selectedEvents={props.selectedEvents}
            dragState={dragState}
            readOnlyCalendarIds={props.readOnlyCalendarIds}
            onEventClick={props.onEventClick}
            onEventDoubleClick={props.onEventDoubleClick}
            onEventFocused={props.onEventFocused}
            onEventDragStart={props.onEventDragStart}
          />
        ))}
      </div>
    </CalendarEventContainer>
  );
}
MonthView.displayName = 'MonthView';

/** Whole weeks, with the last and first days of the months beside it. */
export function daysOfMonth(moment: Date): Date[] {
  const [year, month] = [moment.getFullYear(), moment.getMonth()];
  const first = weekStart(new Date(year, month, 1));
  // Day 0 of the next month is the last day of this one, in December too, where month 12 rolls
  // over into the next year.
  const last = weekStart(new Date(year, month + 1, 0));
  // From the start of the last week to its seventh day. With weeks from Monday, February 2026 runs
  // from 26 January to 23 February plus six days, 1 March: 35 days.
  return daysBetween(first, dayStart(last, DAYS_IN_WEEK - 1));
}

/**
 * Until the first delivery for a new month the events of the former one stay in the state;
 * eventsOn leaves out those that touch none of the days drawn.
 */
function useEvents(
  { dataSource, focusedMoment, disabledCalendars }: CalendarViewProps,
  days: readonly Date[],
): readonly EventOccurrence[] {
  const [events, setEvents] = useState<readonly EventOccurrence[]>([]);
  // The list of days is a new array on each drawing and would renew the subscription every time.
  // The focused moment, from which it is made, stands in for it among the dependencies.
  useEffect(() => {
    const startUnix = unixOf(days[0]!);
    // The last second of the last day, found through the next midnight so that days of 23 or 25
    // hours come out right.
    const endUnix = unixOf(dayStart(days.at(-1)!, 1)) - 1;
    const subscription = dataSource
      .buildObservable({ startUnix, endUnix, disabledCalendars })
      .subscribe(delivered => setEvents(delivered.events));
    // Runs before the next subscription begins, so a late delivery for the former range cannot
    // replace the new events.
    return () => subscription.unsubscribe();
  }, [dataSource, focusedMoment, disabledCalendars]);
  return events;
}

/** An event that ends at midnight is none of the day that begins then. */
function eventsOn(day: Date, events: readonly EventOccurrence[]): EventOccurrence[] {
  // Both ends are midnights of the clock. An event from midnight on the 4th to midnight on the 7th
  // is thus found on the 4th, 5th and 6th.
  const [start, end] = [unixOf(day), unixOf(dayStart(day, 1))];
  return events.filter(event => event.start < end - 1 && event.end > start);
}

function useHeight(element: RefObject<HTMLElement | null>): number {
  const [height, setHeight] = useState(0);
  // Measures before the browser paints, so the first picture already has events in its cells. It
  // runs once, so the element must be there from the first drawing on and stay the same.
  useLayoutEffect(() => {
    const measure = () => setHeight(element.current!.clientHeight);
    measure();
    // Follows later changes of size, such as those of the window.
    const observer = new ResizeObserver(measure);
    observer.observe(element.current!);
    return () => observer.disconnect();
  }, []);
  return height;
}
