import { ScrollRegion, useToday } from 'quenby-component-kit';
import { DateUtils, type EventOccurrence, isRTL, localized } from 'quenby-exports';
import { memo, type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { DAY_AREA } from './calendar-event-container';
import { CurrentTimeIndicator } from './current-time-indicator';
import { EventGridBackground } from './event-grid-background';
import { dayStart, unixOf } from './grid-days';
import { dayOfWeek } from './locale-week';
import type { EventBoxesProps } from './placed-events';
import { WeekViewAllDayEvents } from './week-view-all-day-events';
import { WeekViewEventColumn } from './week-view-event-column';
import {
  eventsGroupedByDay,
  maxConcurrentEvents,
  overlapForEvents,
  tickGenerator,
  TICKS_PER_DAY,
} from './week-view-helpers';

/** Of half an hour, and of an event in the row of whole days; in pixels. */
const MIN_INTERVAL_HEIGHT = 21;
/** How much of a day is in sight at once. */
const DAY_PORTION_SHOWN_VERTICALLY = 11 / 24;
/** Fairs and birthdays must leave room for the hours. The half one tells that there are more. */
const MOST_ALL_DAY_ROWS = 6.5;
/** In pixels, with the line below them. */
const DAY_LABELS_HEIGHT = 76;

interface TimeGridProps extends EventBoxesProps {
  /** Those in view, between as many before and after them. */
  readonly days: readonly Date[];
  readonly focusedMoment: Date;
  readonly events: readonly EventOccurrence[];
}

/** The columns of the days. They scroll sideways together, and up and down below their names. */
export function TimeGrid({ days, focusedMoment, events, ...props }: TimeGridProps) {
  const dayArea = useRef<HTMLDivElement>(null);
  const region = useRef<ScrollRegion>(null);
  const scrollbar = useRef<ScrollbarElement>(null);
  const hourLabels = useRef<HTMLDivElement>(null);
  const { intervalHeight, fitTo } = useIntervalHeight(region);
  const gridHeight = intervalHeight * TICKS_PER_DAY;

  // Whoever turns the page, or asks for today, may have swiped to other days before.
  useLayoutEffect(() => {
    const area = dayArea.current!;
    area.scrollLeft = isRTL ? -area.clientWidth : area.clientWidth;
  }, [focusedMoment]);

  const { groups, allDayOverlap } = useMemo(() => {
    const grouped = eventsGroupedByDay(events, days);
    return { groups: grouped, allDayOverlap: overlapForEvents(grouped.allDay!) };
  }, [events, days]);
  const rows = groups.allDay!.length && maxConcurrentEvents(allDayOverlap);
  const allDayHeight = rows && rows * MIN_INTERVAL_HEIGHT + 1;
  const shownAllDayHeight = Math.min(allDayHeight, MOST_ALL_DAY_ROWS * MIN_INTERVAL_HEIGHT);

  const today = useToday();
  const todayIndex = days.findIndex(day => day.getTime() === today);
  const daysInView = days.length / 3;
  const [firstInView, setFirstInView] = useState(daysInView);
  const isInView = (index: number) => index >= firstInView && index < firstInView + daysInView;
  const noteDaysInView = () => {
    const { scrollLeft, clientWidth } = dayArea.current!;
    setFirstInView(Math.round((Math.abs(scrollLeft) / clientWidth) * daysInView));
  };
  return (
    <div className="time-grid">
      <div className="time-grid-legend">
        <div className="all-day-label" style={{ height: shownAllDayHeight + DAY_LABELS_HEIGHT }}>
          {localized('All Day')}
        </div>
        <div className="hour-labels" ref={hourLabels}>
          <HourLabels intervalHeight={intervalHeight} />
        </div>
      </div>
      <div className={DAY_AREA} ref={dayArea} onScrollEnd={noteDaysInView}>
        <div className="rendered-days">
          <div className="day-labels">
            {days.map((day, index) => (
              <DayLabel key={day.getTime()} day={day} isToday={index === todayIndex} />
            ))}
          </div>
          <div
            className={allDayHeight > shownAllDayHeight ? 'all-day-scroller' : undefined}
            style={{ flexShrink: 0, maxHeight: shownAllDayHeight + 1 }}
          >
            <WeekViewAllDayEvents
              {...props}
              minorDim={MIN_INTERVAL_HEIGHT}
              height={allDayHeight}
              start={unixOf(days[0]!)}
              end={lastSecondOf(days.at(-1)!)}
              startInView={unixOf(days[firstInView]!)}
              endInView={lastSecondOf(days[firstInView + daysInView - 1]!)}
              allDayEvents={groups.allDay!}
              allDayOverlap={allDayOverlap}
            />
          </div>
          <ScrollRegion
            className="event-grid"
            ref={region}
            scrollbarRef={scrollbar}
            onViewportResize={({ height }) => fitTo(height)}
            onScroll={() => (hourLabels.current!.scrollTop = region.current!.scrollTop)}
          >
            <div className="event-columns" style={{ height: gridHeight }}>
              <EventGridBackground height={gridHeight} intervalHeight={intervalHeight} />
              {days.map((day, index) => (
                // Tab would else lead through the days before those in view, and take them along.
                <div key={day.getTime()} className="event-column-place" inert={!isInView(index)}>
                  <WeekViewEventColumn
                    {...props}
                    day={day}
                    dayEnd={lastSecondOf(day)}
                    events={groups[unixOf(day)]!}
                  />
                </div>
              ))}
              <CurrentTimeIndicator
                visible={todayIndex >= daysInView && todayIndex < 2 * daysInView}
                gridHeight={gridHeight}
                numColumns={days.length}
                todayColumnIdx={todayIndex}
              />
            </div>
          </ScrollRegion>
        </div>
      </div>
      <ScrollRegion.Scrollbar ref={scrollbar} getScrollRegion={() => region.current} />
    </div>
  );
}

type ScrollbarElement = InstanceType<typeof ScrollRegion.Scrollbar>;

const lastSecondOf = (day: Date) => unixOf(dayStart(day, 1)) - 1;

/** Eleven hours fill the view. It opens with noon in its middle. */
function useIntervalHeight(region: RefObject<ScrollRegion | null>) {
  const [fitting, setFitting] = useState<number>();
  const intervalHeight = fitting ?? MIN_INTERVAL_HEIGHT;
  const fitTo = (height: number) => {
    const shownIntervals = TICKS_PER_DAY * DAY_PORTION_SHOWN_VERTICALLY;
    setFitting(Math.max(MIN_INTERVAL_HEIGHT, height / shownIntervals));
  };
  const isFitting = fitting !== undefined;
  useLayoutEffect(() => {
    const { clientHeight } = region.current!.viewportEl!;
    if (!isFitting) fitTo(clientHeight);
    else region.current!.scrollTop = (intervalHeight * TICKS_PER_DAY - clientHeight) / 2;
  }, [isFitting]);
  return { intervalHeight, fitTo };
}

interface DayLabelProps {
  readonly day: Date;
  readonly isToday: boolean;
}

/** A swipe comes to rest at one, and passes no second day of the week. */
const DayLabel = memo(function DayLabel({ day, isToday }: DayLabelProps) {
  const classes = ['day-label', isToday && 'today', dayOfWeek(day) === 1 && 'week-stop'];
  return (
    <div className={classes.filter(Boolean).join(' ')}>
      <span className="date">{day.getDate()}</span>
      <span className="weekday">{DateUtils.format(day, 'ddd')}</span>
    </div>
  );
});

const HourLabels = memo(function HourLabels({ intervalHeight }: { intervalHeight: number }) {
  const hours = [...tickGenerator('major', intervalHeight)].slice(0, -1);
  return (
    <div className="hours" style={{ height: intervalHeight * TICKS_PER_DAY }}>
      {hours.map(({ time, y }) => (
        // Across its line; the first one would be cut off there.
        <span key={y} className="hour" style={{ top: y && y - 8 }}>
          {DateUtils.format(time, 'LT')}
        </span>
      ))}
    </div>
  );
});
