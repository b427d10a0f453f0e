import { DateUtils, type EventOccurrence } from 'quenby-exports';
import { memo } from 'react';
import { timeContainer } from './calendar-event-container';
import { unixOf } from './grid-days';
import { type EventBoxesProps, isDrawnAlike, PlacedEvents } from './placed-events';
import { overlapForEvents } from './week-view-helpers';

interface WeekViewEventColumnProps extends EventBoxesProps {
  readonly day: Date;
  /** In seconds since 1970. */
  readonly dayEnd: number;
  /** All that touch the day, except those of whole days. */
  readonly events: readonly EventOccurrence[];
}

/** A day from top to bottom, with its events beside each other where they overlap. */
export const WeekViewEventColumn = memo(function WeekViewEventColumn(
  props: WeekViewEventColumnProps,
) {
  const { day, dayEnd, events, ...others } = props;
  const start = unixOf(day);
  return (
    <div
      className={`event-column ${DateUtils.isWeekend(day) ? 'weekend' : ''}`}
      {...timeContainer('day-column', start, dayEnd + 1)}
    >
      <PlacedEvents
        {...others}
        events={events}
        overlap={overlapForEvents(events)}
        scope={{ scopeStart: start, scopeEnd: dayEnd }}
      />
    </div>
  );
}, isDrawnAlike);
