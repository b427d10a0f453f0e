import type { EventOccurrence } from 'quenby-exports';
import { memo } from 'react';
import { timeContainer } from './calendar-event-container';
import { type EventBoxesProps, isDrawnAlike, PlacedEvents } from './placed-events';
import type { OverlapById } from './week-view-helpers';

interface WeekViewAllDayEventsProps extends EventBoxesProps {
  /** Of one event's row, in pixels. */
  readonly minorDim: number;
  /** Of all rows, in pixels. */
  readonly height: number;
  /** The first and the last second of all rendered days, since 1970. */
  readonly start: number;
  readonly end: number;
  /** The same of the days in view. */
  readonly startInView: number;
  readonly endInView: number;
  readonly allDayEvents: readonly EventOccurrence[];
  readonly allDayOverlap: OverlapById;
}

/** The events of whole days, above the hours. */
export const WeekViewAllDayEvents = memo(function WeekViewAllDayEvents(
  props: WeekViewAllDayEventsProps,
) {
  const { minorDim, height, start, end, startInView, endInView, ...more } = props;
  const { allDayEvents, allDayOverlap, ...others } = more;
  const isInView = (event: EventOccurrence) => event.start <= endInView && event.end > startInView;
  const place = (events: readonly EventOccurrence[]) => (
    <PlacedEvents
      {...others}
      events={events}
      overlap={allDayOverlap}
      scope={{
        scopeStart: start,
        scopeEnd: end,
        direction: 'horizontal',
        fixedSize: minorDim,
      }}
    />
  );
  return (
    <div
      className="all-day-events"
      style={{ height }}
      {...timeContainer('all-day-area', start, end)}
    >
      {place(allDayEvents.filter(isInView))}
      <div inert>{place(allDayEvents.filter(event => !isInView(event)))}</div>
    </div>
  );
}, isDrawnAlike);
