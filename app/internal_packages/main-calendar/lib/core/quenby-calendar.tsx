/*
 * Holds the state of the calendar and decides what gestures, keys and menu commands do to it.
 * Moment, view, focus, selection and drag are kept here and passed down to the view on show, which
 * reports back through one set of handlers. These change the state, open popovers, or change and
 * delete events. The data source that the views subscribe to also brings the selection up to date.
 * After anything that waits, the selection is updated from its latest state and not from the one
 * that was drawn.
 */
import { AgendaView, KeyCommandsRegion, useMomentOnClock, useSetting } from 'quenby-component-kit';
import {
  AccountStore,
  Actions,
  CalendarDataSource,
  CalendarView,
  Platform,
  PopoverStore,
  WorkspaceStore,
  deleteOccurrences,
  editableCalendarsSoon,
  getColorCacheVersion,
  getEditableCalendars,
  invalidateThemeTextColorCache,
  occurrenceKey,
  showNoEditableCalendarsError,
  type EventOccurrence,
  type OccurrenceIdentity,
} from 'quenby-exports';
import {
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type ComponentType,
  type MouseEvent,
} from 'react';
import { flushSync } from 'react-dom';
import { CalendarEmptyState } from './calendar-empty-state';
import type { CalendarMouseData } from './calendar-event-container';
import { CalendarMenuCommands } from './calendar-menu-commands';
import { CalendarSidebar } from './calendar-sidebar';
import type { CalendarViewProps } from './calendar-views';
import { DayView } from './day-view';
import { changeTimes, type EventTimes, type TimeOperation } from './event-changes';
import { openEvent, openNewEvent } from './event-popovers';
import { dateOf } from './grid-days';
import { MonthView } from './month-view';
import { momentAfterStep } from './navigation';
import { newEventAt } from './new-event';
import { followed, replaced, toggled, useSelection } from './selection';
import { useCalendarKeys } from './use-calendar-keys';
import { useCalendars } from './use-calendars';
import { useEventDrag } from './use-event-drag';
import { useStableCallbacks } from './use-stable-callbacks';
import { WeekView } from './week-view';

const STORED_VIEW = 'quenby.calendarView';

/**
 * The type asks for a component for every CalendarView, so a new one without an entry does not
 * compile.
 */
const VIEWS: Readonly<Record<CalendarView, ComponentType<CalendarViewProps>>> = {
  Day: DayView,
  Week: WeekView,
  Month: MonthView,
  Agenda: AgendaView,
};

/** One that an earlier version has stored may be gone. */
function storedView(): CalendarView {
  const stored: unknown = AppEnv.config.get(STORED_VIEW);
  // An unknown value, or none, gives the week.
  return Object.values(CalendarView).find(view => view === stored) ?? CalendarView.WEEK;
}

/** The calendar as the clocks of this place show it. It knows midnights, which are others after a journey. */
export function QuenbyCalendar() {
  const { zone, moment, setMoment } = useMomentOnClock(() => new Date());
  // Another zone means another key, so everything below starts afresh with new midnights. The
  // moment is kept up here and outlives that.
  return <LocalCalendar key={zone} focusedMoment={moment} setFocusedMoment={setMoment} />;
}
QuenbyCalendar.displayName = 'QuenbyCalendar';

interface LocalCalendarProps {
  readonly focusedMoment: Date;
  readonly setFocusedMoment: (moment: Date) => void;
}

/**
 * The whole calendar: the list of calendars, and the view that the person has chosen. Views show events
 * and tell of gestures; what a gesture does is decided here.
 */
function LocalCalendar({ focusedMoment, setFocusedMoment }: LocalCalendarProps) {
  const { areLoaded, readOnlyCalendarIds, ...choice } = useCalendars();
  const { calendars, disabledCalendars } = choice;
  const [view, setView] = useState(storedView);
  const [focusedEvent, setFocusedEvent] = useState<OccurrenceIdentity | null>(null);
  const { selectedEvents, select, latestSelection } = useSelection();
  // Made once, because the month subscribes anew whenever it gets another source. The callback
  // lives as long as the source, so it works on the selection handed to it and not on that of the
  // first drawing.
  const [dataSource] = useState(
    () =>
      new CalendarDataSource((shown, window) =>
        select(selection => followed(selection, shown, window)),
      ),
  );
  const [isListShown] = useState(() => AppEnv.config.get('quenby.calendarListVisible') !== false);
  const themeVersion = useThemeVersion();
  const clock: boolean = useSetting('core.workspace.use24HourClock');

  const change = async (event: EventOccurrence, times: EventTimes, operation: TimeOperation) => {
    const key = occurrenceKey(event);
    // The position is noted before the wait, while the event is still there under its old key.
    // Events that were not selected give -1, and then the selection stays as it is.
    const index = latestSelection().findIndex(each => occurrenceKey(each) === key);
    const changed = await changeTimes(event, times, operation);
    if (changed && index >= 0) select(selection => replaced(selection, index, event, changed));
  };
  const drag = useEventDrag(view, change);

  const isEditable = ({ calendarId }: EventOccurrence) => !readOnlyCalendarIds.has(calendarId);
  // Events of read-only calendars can be selected, but the delete command passes over them.
  const editableEvents = selectedEvents.filter(isEditable);
  const deleteSelected = async () => {
    if (editableEvents.length === 0) return;
    const deleted = await deleteOccurrences(editableEvents);
    // Only what was really deleted leaves the selection; read-only events in it remain.
    select(selection => selection.filter(event => !deleted.has(occurrenceKey(event))));
  };

  const showMoment = (moment: Date) => {
    setFocusedMoment(moment);
    // Turning the page ends the focus that an earlier request had put on an event.
    setFocusedEvent(null);
  };
  const turn = (step: 1 | -1) => showMoment(momentAfterStep(view, focusedMoment, step));

  // The focus whose popover has already been opened. It is compared as an object, not by key.
  const openedFocus = useRef<OccurrenceIdentity | null>(null);
  const handlers = useStableCallbacks({
    onChangeView(next: CalendarView) {
      // The boxes and columns that the drag is measured against go away with the former view.
      drag.cancel();
      setView(next);
      AppEnv.config.set(STORED_VIEW, next);
    },
    onChangeFocusedMoment: showMoment,
    // A press on an empty spot starts nothing; drags begin at an event, through onEventDragStart.
    onCalendarMouseDown() {},
    onCalendarMouseMove: drag.move,
    onCalendarMouseUp: drag.release,
    onCalendarClick() {
      // Letting go of the mouse after a drag also produces a click, which would clear the
      // selection at once.
      if (drag.hasJustEnded()) return;
      if (selectedEvents.length > 0) {
        select(() => []);
        setFocusedEvent(null);
      }
      PopoverStore.closeUnlessUnsaved();
    },
    async onCalendarDoubleClick({ time, containerType, mouseEvent }: CalendarMouseData) {
      // The spot that was clicked stands for no time, so there is nothing to propose.
      if (time === undefined) return;
      const known = getEditableCalendars(calendars, disabledCalendars);
      // None may only mean that the calendars are not here yet, so it waits for them before giving
      // up.
      const editable = known.length > 0 ? known : await editableCalendarsSoon(disabledCalendars);
      // The first one is proposed, and the popover gets the whole list to choose from.
      const [calendar] = editable;
      if (!calendar) return showNoEditableCalendarsError();
      openNewEvent(newEventAt(time, containerType, calendar), mouseEvent, {
        calendars: editable,
        accounts: AccountStore.accounts(),
        disabledCalendars,
      });
    },
    onEventClick({ shiftKey, metaKey }: MouseEvent, event: EventOccurrence) {
      // With Shift or the Meta key the event joins or leaves the selection; otherwise it becomes
      // the only one.
      select(selection => (shiftKey || metaKey ? toggled(selection, event) : [event]));
      setFocusedEvent(null);
      PopoverStore.closeUnlessUnsaved();
      // On small screens nobody taps twice. Rows of the agenda open their events themselves.
      if (WorkspaceStore.isSidebarDrawer()) openEvent(event, view);
    },
    onEventDoubleClick: (event: EventOccurrence) => openEvent(event, view),
    onEventFocused(event: EventOccurrence) {
      // Views are made anew, for another theme for example, and tell again of what was opened long ago.
      if (openedFocus.current === focusedEvent) return;
      // Noted before opening, so that further reports of the same focus return above.
      openedFocus.current = focusedEvent;
      openEvent(event, view);
    },
    onEventDragStart: drag.press,
    onNavigateNext: () => turn(1),
    onNavigatePrevious: () => turn(-1),
    onDeleteEvent: () => void deleteSelected(),
    onRefreshCalendars: requestSync,
  });

  useEffect(
    () =>
      Actions.focusCalendarEvent.listen(event => {
        // A box tells of its focus when it gets it. The second time it must have lost it before.
        flushSync(() => setFocusedEvent(null));
        // The view has to show the event's day, or there would be no box to take the focus.
        setFocusedMoment(dateOf(event.start));
        // The copy makes each request a new object. Asked for twice, the same event would
        // otherwise count as already opened.
        setFocusedEvent({ ...event });
      }),
    [],
  );

  useEffect(() => {
    // On the desktop, opening the window has done so.
    if (Platform.isBrowser()) requestSync();
  }, []);

  const localHandlers = useCalendarKeys({
    view,
    change,
    remove: handlers.onDeleteEvent,
    // Looks at the first selected event alone: if that one is read-only the keys change nothing,
    // even if others could be edited. As a function it reads the selection when it is called, not
    // when this was drawn.
    latestEvent: () => latestSelection().slice(0, 1).find(isEditable),
  });
  const region = useRef<HTMLDivElement>(null);
  // Starts with the present view, so the focus is left alone when the calendar first appears.
  const formerView = useRef(view);
  useLayoutEffect(() => {
    // The buttons of the former view are gone, and one of them may have had the focus.
    const isLost = formerView.current !== view && document.activeElement === document.body;
    formerView.current = view;
    // Puts the focus back inside the region, where its key commands can hear it.
    if (isLost) region.current!.querySelector<HTMLElement>('.cur-view-btn')?.focus();
  }, [view]);
  const View = VIEWS[view];
  return (
    <CalendarMenuCommands {...handlers} hasSelectedEvents={editableEvents.length > 0}>
      <KeyCommandsRegion ref={region} className="quenby-calendar" localHandlers={localHandlers}>
        {isListShown && (
          <CalendarSidebar
            {...choice}
            focusedMoment={focusedMoment}
            onChangeFocusedMoment={handlers.onChangeFocusedMoment}
          />
        )}
        {areLoaded && calendars.length === 0 ? (
          <CalendarEmptyState />
        ) : (
          <View
            // Boxes take their colours and times from calendars, theme and clock when they are drawn.
            key={`${getColorCacheVersion()} ${themeVersion} ${clock}`}
            {...{ dataSource, focusedMoment, focusedEvent, selectedEvents }}
            {...{ disabledCalendars, readOnlyCalendarIds, dragState: drag.dragState }}
            {...handlers}
          />
        )}
      </KeyCommandsRegion>
    </CalendarMenuCommands>
  );
}

/**
 * The number itself means nothing. As part of the view's key it makes each change of theme build
 * the view anew.
 */
function useThemeVersion(): number {
  // The initializer runs during the first drawing, before any box below asks for a colour.
  const [version, setVersion] = useState(() => {
    // It may have changed while there was no calendar.
    invalidateThemeTextColorCache();
    return 0;
  });
  useEffect(() => {
    const change = AppEnv.themes.onDidChangeActiveThemes(() => {
      // The cache has to be emptied before the version rises, or the new boxes would take the old
      // theme's colours from it.
      invalidateThemeTextColorCache();
      setVersion(previous => previous + 1);
    });
    return () => change.dispose();
  }, []);
  return version;
}

/** The sync engines belong to the main window. */
const requestSync = () => Platform.ipcBridge.send('command', 'application:sync-calendars');
