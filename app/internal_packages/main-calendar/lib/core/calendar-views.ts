/*
 * Describes the contract between the calendar and its views. State comes in as read-only props,
 * and a view answers through the callbacks, so it changes neither the focused moment nor the drag
 * by itself. Reports about the surface carry CalendarMouseData, those about an event carry the
 * occurrence.
 */
import type {
  CalendarDataSource,
  CalendarView,
  EventOccurrence,
  OccurrenceIdentity,
} from 'quenby-exports';
import type { MouseEvent } from 'react';
import type { CalendarMouseData } from './calendar-event-container';
import type { DragState, HitZone } from './calendar-drag-types';

/** What the calendar hands to the view that it shows. */
export interface CalendarViewProps {
  readonly dataSource: CalendarDataSource;
  readonly focusedMoment: Date;
  /** To be brought into sight and opened. */
  readonly focusedEvent: OccurrenceIdentity | null;
  readonly selectedEvents: readonly EventOccurrence[];
  /** Ids of hidden calendars. */
  readonly disabledCalendars: readonly string[];
  readonly readOnlyCalendarIds: ReadonlySet<string>;
  /**
   * Null while nothing is dragged.
   */
  readonly dragState: DragState | null;
  readonly onChangeView: (view: CalendarView) => void;
  readonly onChangeFocusedMoment: (moment: Date) => void;
  /**
   * This and the four below have the names and the type that CalendarEventContainer takes, so a
   * view can hand them straight on.
   */
  readonly onCalendarMouseDown: (data: CalendarMouseData) => void;
  readonly onCalendarMouseMove: (data: CalendarMouseData) => void;
  readonly onCalendarMouseUp: (data: CalendarMouseData) => void;
  readonly onCalendarClick: (data: CalendarMouseData) => void;
  readonly onCalendarDoubleClick: (data: CalendarMouseData) => void;
  readonly onEventClick: (mouseEvent: MouseEvent, event: EventOccurrence) => void;
  readonly onEventDoubleClick: (event: EventOccurrence) => void;
  readonly onEventFocused: (event: EventOccurrence) => void;
  /**
   * Passes the zone that was grabbed, which decides between moving the event and resizing one of
   * its ends.
   */
  readonly onEventDragStart: (
    event: EventOccurrence,
    mouseEvent: MouseEvent,
    hitZone: HitZone,
    mouseTime: number,
  ) => void;
}
