/*
 * Draws one day or one week as a grid, together with the same span before and after it. The
 * focused moment decides the first day, the list of days follows from that, and its two ends bound
 * the query for events. Deliveries are sorted and kept in state; an ongoing drag is laid over them
 * only while drawing, so the state holds what the data source gave. The header's buttons report a
 * new moment to the owner, which starts the round again.
 */
import { HeaderControls, InjectedComponentSet } from 'quenby-component-kit';
import { CalendarView, DateUtils, type EventOccurrence, localized } from 'quenby-exports';
import { startTransition, useEffect, useMemo, useState } from 'react';
import { getEventsWithDragPreview } from './calendar-drag-utils';
import { CalendarEventContainer } from './calendar-event-container';
import type { CalendarViewProps } from './calendar-views';
import { dayStart, sameTimeOn, unixOf } from './grid-days';
import { weekStart } from './locale-week';
import { TimeGrid } from './time-grid';

interface TimeGridViewProps extends CalendarViewProps {
  readonly view: Extract<CalendarView, 'Day' | 'Week'>;
}

const BANNERS = {
  [CalendarView.DAY]: { role: 'Calendar:Day:Banner' },
  [CalendarView.WEEK]: { role: 'Calendar:Week:Banner' },
};

/** Days as columns, with their hours from top to bottom. */
export function TimeGridView({ view, ...props }: TimeGridViewProps) {
  const { focusedMoment, disabledCalendars, dataSource, dragState, onChangeFocusedMoment } = props;
  const daysInView = view === CalendarView.WEEK ? 7 : 1;
  // In a week, indexes 0 to 20 below become offsets -7 to 13, so index 7 is this day. The memo
  // compares its time, because a Date made anew would count as a change.
  const firstDay = view === CalendarView.WEEK ? weekStart(focusedMoment) : dayStart(focusedMoment);
  // As many days again on either side, so that a swipe finds them drawn.
  const days = useMemo(
    () =>
      Array.from({ length: daysInView * 3 }, (_, index) => dayStart(firstDay, index - daysInView)),
    [firstDay.getTime(), daysInView],
  );

  const [events, setEvents] = useState<readonly EventOccurrence[]>([]);
  useEffect(() => {
    const startUnix = unixOf(days[0]!);
    // Midnight after the last day, less one second: the range ends within that day and leaves out
    // the next.
    const endUnix = unixOf(dayStart(days.at(-1)!, 1)) - 1;
    // Belongs to one subscription, so the first delivery after each turn of the page is again the
    // one that may wait.
    let isFirst = true;
    const subscription = dataSource
      .buildObservable({ startUnix, endUnix, disabledCalendars })
      .subscribe(delivered => {
        // Tab goes through them as they stand here.
        const inOrder = delivered.events.toSorted((one, other) => one.start - other.start);
        const show = () => setEvents(inOrder);
        // The days that come into view were drawn before as neighbours, and the rest may take its time.
        // What the person moves may not.
        if (isFirst) startTransition(show);
        else show();
        isFirst = false;
      });
    // Without this, a late delivery for the former days could overwrite the events of the new
    // ones.
    return () => subscription.unsubscribe();
  }, [dataSource, focusedMoment, disabledCalendars]);

  // A step is as long as the view: 7 days in a week, 1 in a day.
  const turn = (steps: 1 | -1) => () =>
    onChangeFocusedMoment(sameTimeOn(focusedMoment, steps * daysInView));
  return (
    <CalendarEventContainer {...props}>
      <InjectedComponentSet matching={BANNERS[view]} direction="row" height="auto" />
      <HeaderControls
        title={titleOf(firstDay, daysInView)}
        prevAction={turn(-1)}
        nextAction={turn(1)}
        onChangeView={props.onChangeView}
        disabledViewButton={view}
      >
        <button
          type="button"
          className="btn today-button"
          onClick={() => onChangeFocusedMoment(new Date())}
        >
          {localized('Today')}
        </button>
      </HeaderControls>
      <TimeGrid {...props} days={days} events={getEventsWithDragPreview(events, dragState)} />
    </CalendarEventContainer>
  );
}

function titleOf(firstDay: Date, daysInView: number): string {
  const write = (date: Date, pattern: string) => DateUtils.format(date, pattern)!.trim();
  if (daysInView === 1) return write(firstDay, DateUtils.DATE_FORMAT_LLLL_NO_TIME);
  // Six days after the first in a week, as both ends are named in the title.
  const lastDay = dayStart(firstDay, daysInView - 1);
  const first = write(firstDay, DateUtils.DATE_FORMAT_MONTH_DAY);
  return `${first} - ${write(lastDay, DateUtils.DATE_FORMAT_MONTH_DAY_YEAR)}`;
}
