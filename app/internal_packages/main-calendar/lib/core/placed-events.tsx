import { useStores } from 'quenby-component-kit';
import { ComponentRegistry, type EventOccurrence, occurrenceKey } from 'quenby-exports';
import { isDragPreview } from './calendar-drag-types';
import { CalendarEvent, EVENT_ADD_ONS } from './calendar-event';
import type { CalendarViewProps } from './calendar-views';
import type { EventBoxPlace } from './event-box-place';
import { type OverlapById, TICK_STEP } from './week-view-helpers';

/** What the boxes of a view have to know beside their events. */
export type EventBoxesProps = Pick<
  CalendarViewProps,
  | 'focusedEvent'
  | 'selectedEvents'
  | 'dragState'
  | 'readOnlyCalendarIds'
  | 'onEventClick'
  | 'onEventDoubleClick'
  | 'onEventFocused'
  | 'onEventDragStart'
>;

interface PlacedEventsProps extends EventBoxesProps {
  readonly events: readonly EventOccurrence[];
  readonly overlap: OverlapById;
  /** What all boxes have in common. */
  readonly scope: Pick<EventBoxPlace, 'scopeStart' | 'scopeEnd' | 'direction' | 'fixedSize'>;
}

/** The boxes of one column, or of the row of whole days. */
export function PlacedEvents({ events, overlap, scope, ...props }: PlacedEventsProps) {
  const { focusedEvent, selectedEvents, dragState, readOnlyCalendarIds } = props;
  const selected = new Set(selectedEvents.map(occurrenceKey));
  const focused = focusedEvent && occurrenceKey(focusedEvent);
  const dragged = dragState && occurrenceKey(dragState.event);
  // Asked once for all: each box that listens itself would make a full week slow.
  const hasAddOns = useStores(
    [ComponentRegistry],
    () => ComponentRegistry.findComponentsMatching(EVENT_ADD_ONS).length > 0,
  );
  return events.map(event => {
    const key = occurrenceKey(event);
    const { order, concurrentEvents } = overlap[event.id]!;
    // An event that runs past midnight has a box in two columns, and comes into sight by the first.
    const beginsHere = event.start >= scope.scopeStart;
    return (
      <CalendarEvent
        // While it follows the pointer it stays the same box.
        key={isDragPreview(event) ? 'preview' : key}
        event={event}
        {...scope}
        order={order ?? 1}
        concurrentEvents={concurrentEvents}
        selected={selected.has(key)}
        focused={key === focused && beginsHere}
        isDragging={key === dragged}
        isCovered={scope.direction !== 'horizontal' && isCovered(event, events)}
        isCalendarReadOnly={readOnlyCalendarIds.has(event.calendarId)}
        onClick={props.onEventClick}
        onDoubleClick={props.onEventDoubleClick}
        onFocused={props.onEventFocused}
        onDragStart={props.onEventDragStart}
        hasAddOns={hasAddOns}
      />
    );
  });
}

/** Boxes are at least half an hour high, and the next event may begin before that is over. */
const isCovered = ({ start, end }: EventOccurrence, events: readonly EventOccurrence[]) =>
  end - start < TICK_STEP &&
  events.some(next => next.start >= end && next.start < start + TICK_STEP && next.end > end);

/** While an event is dragged, only what it leaves and enters is drawn anew. */
export function isDrawnAlike<Props extends EventBoxesProps>(before: Props, after: Props): boolean {
  const keys = Object.keys(after) as (keyof Props)[];
  return keys.every(key => {
    const [old, now]: unknown[] = [before[key], after[key]];
    if (key === 'dragState') return before.dragState?.event === after.dragState?.event;
    if (old instanceof Date && now instanceof Date) return old.getTime() === now.getTime();
    if (Array.isArray(old) && Array.isArray(now)) {
      return old.length === now.length && old.every((item, index) => item === now[index]);
    }
    return old === now;
  });
}
