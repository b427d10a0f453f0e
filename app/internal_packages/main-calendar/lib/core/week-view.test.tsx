// @vitest-environment jsdom
import type { EventOccurrence } from 'quenby-exports';
import { act } from 'react';
import { Subject } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../../testing/render';
import type { EventsInWindow } from '../../../../src/calendar/calendar-data-source';
import type { CalendarViewProps } from './calendar-views';
import { dateOf, unixOf } from './grid-days';
import { WeekView } from './week-view';

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/calendar/calendar-view')),
  ...(await import('../../../../src/calendar/event-time-text')),
  ...(await import('../../../../src/calendar/meeting-services')),
  ...(await import('../../../../src/calendar/occurrences')),
  ...(await import('../../../../src/dates/date-library')),
  ...(await import('../../../../src/dom-utils')),
  ...(await import('../../../../src/intl')),
  DateUtils: await import('../../../../src/date-utils'),
  ComponentRegistry: { listen: () => () => {}, findComponentsMatching: () => [] },
  calcEventColors: () => ({ band: 'red', text: 'black', background: 'white' }),
}));
vi.mock('quenby-component-kit', async () => ({
  ...(await import('../../../../src/components/calendar/header-controls')),
  ...(await import('../../../../src/components/retina-img')),
  ...(await import('../../../../src/components/scroll-region')),
  ...(await import('../../../../src/components/use-passing-time')),
  ...(await import('../../../../src/components/use-stores')),
  InjectedComponentSet: () => null,
}));

/**
 * One entry for each range that the view asked for, oldest first. The subject lets a test deliver
 * events when it likes, and see whether anybody still listens.
 */
const asked: { startUnix: number; endUnix: number; events: Subject<EventsInWindow> }[] = [];
const handlers = {
  onChangeFocusedMoment: vi.fn(),
  onEventClick: vi.fn(),
  onEventFocused: vi.fn(),
  onEventDragStart: vi.fn(),
  onCalendarClick: vi.fn(),
};

beforeEach(() => {
  // jsdom has no ResizeObserver. This one never reports a size, so sizes come only from the bounds
  // below.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
  vi.stubGlobal('AppEnv', { config: { get: () => undefined } });
  // Everything is as large as a whole day.
  const bounds = { left: 0, top: 0, right: 100, bottom: 960, width: 100, height: 960 };
  // With 960 pixels for 24 hours, 40 pixels are one hour. All elements get the same bounds, the
  // boxes of events included.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(bounds as DOMRect);
});
afterEach(() => {
  removeRendered();
  // Emptied in place, because dataSource keeps writing to this same array.
  asked.length = 0;
  // The handlers are shared by all tests, so calls counted in one would show up in the next.
  vi.clearAllMocks();
  vi.unstubAllGlobals();
});

/** A Wednesday. Weeks begin with the Sunday before. */
const today = new Date(2024, 2, 6, 9, 30);
const dataSource = {
  buildObservable({ startUnix, endUnix }: { startUnix: number; endUnix: number }) {
    const events = new Subject<EventsInWindow>();
    asked.push({ startUnix, endUnix, events });
    return events;
  },
};

/**
 * The casts to object let a test leave out props that it doesn't care about. What a test passes is
 * spread last and wins over the defaults.
 */
const view = (props: Partial<CalendarViewProps> = {}) => (
  <WeekView
    {...({ ...handlers, dataSource, selectedEvents: [], disabledCalendars: NONE } as object)}
    {...({ readOnlyCalendarIds: new Set(['shared']), dragState: null } as object)}
    {...({ focusedMoment: today, focusedEvent: null, ...props } as CalendarViewProps)}
  />
);
/**
 * Defined outside of view, so that the prop is the same array at each draw.
 */
const NONE: readonly string[] = [];

/**
 * Lasts one hour on the Wednesday, unless members brings other times: hour 9 gives 9:00 to 10:00.
 */
const event = (id: string, hour: number, members: Partial<EventOccurrence> = {}) => {
  const start = unixOf(new Date(2024, 2, 6, hour));
  return {
    ...{ id, start, end: start + 3600, title: id, location: '', description: '' },
    ...members,
  } as EventOccurrence;
};
/**
 * Answers the latest request only. act makes React finish drawing before the test looks at the
 * page.
 */
const deliver = (...events: EventOccurrence[]) => act(() => asked.at(-1)!.events.next({ events }));
const box = (id: string) => document.getElementById(id)!;

// March 6 lies in the week from March 3 to 9. With one week added on either side, the range runs
// from February 25 to the last second of March 16.
it('asks for the weeks before and after too, and lets go of those that are left', () => {
  const { container, draw } = render(view());
  const [first] = asked;
  expect([dateOf(first!.startUnix), dateOf(first!.endUnix)]).toEqual([
    new Date(2024, 1, 25),
    new Date(2024, 2, 16, 23, 59, 59),
  ]);
  expect(container.querySelector('.title')!.textContent).toBe('March 3 - March 9 2024');

  container.querySelector<HTMLElement>('[aria-label="Next"]')!.click();
  // Seven days later at the same clock time, 9:30, also where the clocks change in between.
  const [nextWeek] = handlers.onChangeFocusedMoment.mock.calls[0]!;
  expect(nextWeek).toEqual(new Date(2024, 2, 13, 9, 30));
  draw(view({ focusedMoment: nextWeek }));
  expect(dateOf(asked[1]!.startUnix)).toEqual(new Date(2024, 2, 3));
  // Nobody observes the first subject any more, so the view has unsubscribed from the range it
  // left.
  expect(first!.events.observed).toBe(false);
});

// The focused event is "e1", while the delivered ones carry a suffix that differs between
// deliveries: "e1-e0", then "e1-e3". Both must count as the same event, for the focus as well as
// for the selection.
it('tells of a focused event once, also when it is drawn again under another number', () => {
  const focusedEvent = event('e1', 9);
  const { draw } = render(view({ focusedEvent }));
  deliver(event('e1-e0', 9), event('e2-e0', 9));
  deliver(event('e1-e3', 9, { title: 'Changed' }));
  draw(view({ focusedEvent, selectedEvents: [focusedEvent] }));
  expect(handlers.onEventFocused.mock.calls).toEqual([[event('e1-e0', 9)]]);
  expect(box('e1-e3').className).toContain('selected');
});

it('takes hold of an event where it is pressed, and gives the keys to the calendar', () => {
  render(view());
  deliver(event('own', 9), event('cancelled', 9, { isCancelled: true }));
  const press = (id: string, button: number) =>
    act(() => {
      // React listens at the root, so the event has to bubble to be noticed. 480 is half of the
      // mocked 960 pixels, which is noon in the column and also the middle of the box.
      const where = { clientX: 50, clientY: 480, button, bubbles: true, cancelable: true };
      box(id).dispatchEvent(new MouseEvent('mousedown', where));
    });
  // Neither the right button nor a cancelled event may start a drag.
  press('own', 2);
  press('cancelled', 0);
  expect(handlers.onEventDragStart).not.toHaveBeenCalled();
  press('own', 0);
  const [pressed, , zone, time] = handlers.onEventDragStart.mock.calls[0]!;
  // The time is that of the pointer, 12:00, and not the 9:00 at which the event starts.
  expect([pressed.id, zone.mode, dateOf(time)]).toEqual(['own', 'move', new Date(2024, 2, 6, 12)]);
  expect(document.activeElement!.className).toBe('calendar-mouse-handler');

  // A click on an event must not count as one on the calendar below it too.
  act(() => box('own').click());
  expect(handlers.onEventClick).toHaveBeenCalledOnce();
  expect(handlers.onCalendarClick).not.toHaveBeenCalled();
});

it('keeps the keys among the days in view', () => {
  render(view());
  // March 1 is in the week before: its events are drawn, but out of view.
  const before = { start: unixOf(new Date(2024, 2, 1, 9)), end: unixOf(new Date(2024, 2, 1, 10)) };
  const wholeDay = { start: unixOf(new Date(2024, 2, 1)), end: unixOf(new Date(2024, 2, 2)) };
  deliver(
    ...[event('now', 9), event('before', 9, before)],
    event('trip', 9, { ...wholeDay, isAllDay: true }),
  );
  // Nothing inside an inert element can take the focus. The trip tests the all-day row, the other
  // two the day columns.
  const isReachable = (id: string) => box(id).closest('[inert]') === null;
  expect(['now', 'before', 'trip'].map(isReachable)).toEqual([true, false, false]);
});
