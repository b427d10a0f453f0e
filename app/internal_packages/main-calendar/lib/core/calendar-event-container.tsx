/*
 * Tells a calendar view's mouse handlers which moment lies under the pointer. A view marks its
 * elements with timeContainer, the wrapper catches the mouse events that bubble up from them, and
 * placeOf reads the nearest marks and works out time and position. Refs carry the state between
 * events: whether a press is under way, where the day area lies and which handlers are current. A
 * press must come through the wrapper before a release is told, and a release outside it is heard
 * at the window.
 */
import { isRTL } from 'quenby-exports';
import { type MouseEvent, type ReactNode, useEffect, useRef } from 'react';
import { dateOf, daysApart, dayStart, momentAtShare, unixOf } from './grid-days';

/** What stands under the pointer, as the calendar's views tell of it. */
export interface CalendarMouseData {
  /**
   * A React event from the wrapper, or a native one when the window heard the release.
   */
  readonly mouseEvent: MouseEvent | globalThis.MouseEvent;
  /** Seconds since 1970. */
  readonly time?: number;
  /**
   * In pixels from the left edge of the marked element, or of the scrolled content when that
   * stands in a day area. Like the fields below it is absent where nothing marked lies under the
   * pointer.
   */
  readonly x?: number;
  readonly y?: number;
  readonly width?: number;
  readonly height?: number;
  /**
   * Already false in the report of the release itself.
   */
  readonly mouseIsDown: boolean;
  readonly containerType?: string;
}

type Report = (data: CalendarMouseData) => void;

interface CalendarEventContainerProps {
  readonly onCalendarMouseDown?: Report;
  readonly onCalendarMouseUp?: Report;
  readonly onCalendarMouseMove?: Report;
  readonly onCalendarClick?: Report;
  readonly onCalendarDoubleClick?: Report;
  readonly children: ReactNode;
}

/** An element of a view that stands for a span of time says so by these. */
export const timeContainer = (
  type: 'day-column' | 'all-day-area' | 'month-cell',
  start: number,
  end: number,
) => ({
  'data-calendar-container': type,
  'data-calendar-start': start,
  'data-calendar-end': end,
});

/** The part of a time grid that scrolls sideways through its days. */
export const DAY_AREA = 'calendar-day-area';

/**
 * Names the wrapper's class and is also what focusCalendar searches for, so the two must stay the
 * same.
 */
const CONTAINER = 'calendar-mouse-handler';

/** Gives the keys to the calendar around an event. */
export const focusCalendar = (element: Element) =>
  element.closest<HTMLElement>(`.${CONTAINER}`)?.focus({ preventScroll: true });

/** Wraps a view and tells of presses, moves and clicks by the time under the pointer. */
export function CalendarEventContainer({ children, ...reports }: CalendarEventContainerProps) {
  const container = useRef<HTMLDivElement>(null);
  const isDown = useRef(false);
  const dayArea = useRef<MeasuredArea | null>(null);
  // The window listener is added once and keeps the functions of the first render. Through this
  // ref it still reaches the handlers of the latest one.
  const latest = useRef(reports);
  latest.current = reports;

  const tell = (name: keyof typeof reports, mouseEvent: CalendarMouseData['mouseEvent']) => {
    const report = latest.current[name];
    if (!report) return;
    // An error in a handler is reported and goes no further, so it can't break off the mouse
    // handling here.
    try {
      report({ mouseEvent, mouseIsDown: isDown.current, ...placeOf(mouseEvent, dayArea) });
    } catch (error) {
      AppEnv.reportError(error as Error);
    }
  };
  const release = (mouseEvent: CalendarMouseData['mouseEvent']) => {
    dayArea.current = null;
    // The window hears each mouseup on the page, also those whose press was elsewhere. Without
    // this check they would be told as the end of a drag.
    if (!isDown.current) return;
    isDown.current = false;
    tell('onCalendarMouseUp', mouseEvent);
  };

  useEffect(() => {
    const releaseOutside = (event: globalThis.MouseEvent) => {
      // Inside the wrapper its own onMouseUp does this.
      if (!container.current?.contains(event.target as Node)) release(event);
    };
    window.addEventListener('mouseup', releaseOutside);
    return () => window.removeEventListener('mouseup', releaseOutside);
  }, []);

  return (
    <div
      className={CONTAINER}
      ref={container}
      tabIndex={-1}
      onMouseDown={event => {
        // Dropped before the press is told, because telling it measures the area anew.
        dayArea.current = null;
        isDown.current = true;
        tell('onCalendarMouseDown', event);
      }}
      onMouseUp={release}
      onMouseMove={event => tell('onCalendarMouseMove', event)}
      onClick={event => tell('onCalendarClick', event)}
      onDoubleClick={event => tell('onCalendarDoubleClick', event)}
    >
      {children}
    </div>
  );
}

/** Measured once for each press: a layout at every move would make a drag stutter. */
interface MeasuredArea {
  readonly element: Element;
  readonly left: number;
}

/** In seconds since 1970, as the calendar's surface around an event would tell it. */
export const timeUnderPointer = (mouseEvent: MouseEvent) =>
  placeOf(mouseEvent, { current: null }).time;

type Place = Omit<CalendarMouseData, 'mouseEvent' | 'mouseIsDown'>;

function placeOf(
  { target, clientX, clientY }: CalendarMouseData['mouseEvent'],
  dayArea: { current: MeasuredArea | null },
): Place {
  // A release outside can have the document as its target, which has no closest method, hence the
  // optional call.
  const element = (target as Element | null)?.closest?.('[data-calendar-container]');
  if (!(element instanceof HTMLElement)) return {};
  const { calendarContainer: containerType, calendarStart, calendarEnd } = element.dataset;
  // A missing mark becomes an empty text and parses to NaN. The report then has a position but no
  // time.
  const [start, end] = [
    Number.parseInt(calendarStart ?? '', 10),
    Number.parseInt(calendarEnd ?? '', 10),
  ];
  const { left, top, width, height } = element.getBoundingClientRect();
  const inElement = { x: clientX - left, y: clientY - top, width, height, containerType };
  if (Number.isNaN(start) || Number.isNaN(end)) return inElement;
  // A month cell has no hours to tell apart, so its start counts wherever the pointer is in it.
  if (containerType === 'month-cell') return { ...inElement, time: start };
  if (containerType !== 'day-column' && containerType !== 'all-day-area') return inElement;

  const area = element.closest(`.${DAY_AREA}`);
  // Only the left edge is kept. The scroll position is read at each call, since the days can
  // scroll during a drag.
  if (area) dayArea.current ??= { element: area, left: area.getBoundingClientRect().left };
  const across = dayArea.current;
  // With the area's edge at 200, 300 pixels scrolled away and the pointer at 250, x is 300 + 250 -
  // 200 = 350.
  const x = across ? across.element.scrollLeft + clientX - across.left : clientX - left;
  if (containerType === 'day-column') {
    return { ...inElement, x, time: momentAtShare(dateOf(start), (clientY - top) / height) };
  }
  // From right to left the first day is at the right edge, so the distance is counted from there.
  const fromFirstDay = isRTL ? left + width - clientX : clientX - left;
  const share = Math.min(1, Math.max(0, fromFirstDay / width));
  return { ...inElement, x, time: unixOf(dayAtShare(dateOf(start), dateOf(end), share)) };
}

/**
 * The end lies within the last day, hence the 1 added. Of seven days a share of 0.5 gives
 * floor(3.5) = 3, the fourth day. A share of 1 would give 7, one too many, and is held at 6.
 */
function dayAtShare(first: Date, last: Date, share: number): Date {
  const days = daysApart(first, last) + 1;
  return dayStart(first, Math.min(days - 1, Math.floor(share * days)));
}
