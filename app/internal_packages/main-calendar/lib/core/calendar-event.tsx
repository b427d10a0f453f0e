/*
 * Draws one event as a box placed by styleOfBox and coloured by colorsOf. CalendarEvent decides by
 * the occurrence itself: a drag preview becomes a bare box with title and new time, anything else
 * an EventBox with the attributes and cursor that useEventBox gives. Both take the same place
 * props, so a preview lands where the event would be drawn. Icon and details appear only in
 * vertical boxes, those among the hours.
 */
import { InjectedComponentSet } from 'quenby-component-kit';
import { type EventOccurrence, extractMeetingDomain, localized } from 'quenby-exports';
import { memo } from 'react';
import { isDragPreview } from './calendar-drag-types';
import { formatDragPreviewTime } from './calendar-drag-utils';
import { timeUnderPointer } from './calendar-event-container';
import { RecurringIcon } from './calendar-icons';
import { type EventBoxPlace, styleOfBox } from './event-box-place';
import { colorsOf } from './event-colors';
import { formatEventTimeRange } from './event-time-range';
import { type EventBoxGestures, useEventBox } from './use-event-box';

/**
 * Holds the place and the gestures as well, so that the props can go whole to styleOfBox and
 * useEventBox.
 */
interface CalendarEventProps extends EventBoxPlace, EventBoxGestures {
  readonly selected: boolean;
  readonly isDragging?: boolean;
  /** The next event hides the lower half. */
  readonly isCovered?: boolean;
  /** Packages have registered components for the boxes of events. */
  readonly hasAddOns?: boolean;
}

/**
 * One object for the whole module, so it stays the same from render to render.
 */
export const EVENT_ADD_ONS = { role: 'Calendar:Event' };

/** The box of an event among the hours of a day, or in the row of whole days. */
export const CalendarEvent = memo(function CalendarEvent(props: CalendarEventProps) {
  // Two components and not a branch inside one: the preview does without the useEventBox hook, and
  // a hook may not be called in some renders and left out in others.
  return isDragPreview(props.event) ? <PreviewBox {...props} /> : <EventBox {...props} />;
});

function EventBox(props: CalendarEventProps) {
  const { event, direction = 'vertical', selected, isDragging, isCovered, hasAddOns } = props;
  const { isCancelled, isDeclined, isPending, isRecurring, isException } = event;
  // The last argument finds the time at which the pointer took hold of the box. Where no marked
  // container gives one, the start of the event stands in.
  const { attributes, isDraggable, cursor } = useEventBox(
    props,
    direction,
    mouseEvent => timeUnderPointer(mouseEvent) ?? event.start,
  );

  // Conditions that fail leave false in the list, and the filter drops it before joining. An event
  // from 22 to 2 o'clock is continued in the column of its second day, whose scope starts at
  // midnight. One that starts exactly with the scope is not.
  const classes = [
    `calendar-event ${direction}`,
    selected && 'selected',
    (isCancelled || isDeclined) && 'cancelled',
    isPending && 'pending',
    isDragging && 'dragging',
    isCovered && 'covered',
    event.start < props.scopeStart && 'continued',
    isDraggable && 'draggable',
  ];
  return (
    <div
      {...attributes}
      className={classes.filter(Boolean).join(' ')}
      style={{ ...styleOfBox(event, props), ...colorsOf(event), cursor }}
    >
      {direction === 'vertical' && isRecurring && !isCancelled && !isException && <RecurringIcon />}
      {isException && !isCancelled && (
        <div className="modified-tag">{localized('Modified [event]')}</div>
      )}
      <div className="title" dir="auto">
        {event.title}
      </div>
      {direction === 'vertical' && <EventDetails event={event} />}
      {hasAddOns && (
        <InjectedComponentSet
          className="event-add-ons"
          height="auto"
          style={{ position: 'absolute' }}
          matching={EVENT_ADD_ONS}
          exposedProps={{ event }}
          direction="row"
        />
      )}
    </div>
  );
}

/** Follows the pointer in steps, and says when the event would take place. */
function PreviewBox({ event, ...place }: CalendarEventProps) {
  // The default is for the class name. styleOfBox gets the place without it and falls back to
  // vertical by itself, so both defaults must agree.
  const { direction = 'vertical' } = place;
  return (
    <div
      className={`calendar-event drag-preview ${direction}`}
      style={{ ...styleOfBox(event, place), ...colorsOf(event) }}
    >
      <div className="title" dir="auto">
        {event.title}
      </div>
      <div className="preview-time">
        {formatDragPreviewTime(event.start, event.end, event.isAllDay)}
      </div>
    </div>
  );
}

/**
 * Depends on the event alone. A box that is drawn again because it was selected or moved to
 * another lane doesn't search the texts anew while the event object is the same.
 */
const EventDetails = memo(function EventDetails({ event }: { readonly event: EventOccurrence }) {
  const { start, end, isAllDay, location, description } = event;
  // A meeting service found in the location or the description takes the place of the location,
  // which is then not shown.
  const service = extractMeetingDomain(location, description);
  const time = formatEventTimeRange(start, end, isAllDay);
  // Without this an event with nothing to tell would get an empty details element.
  if (!service && !location && !time) return null;
  return (
    <div className="details">
      {service && (
        <div className="detail meeting" dir="auto">
          {service}
        </div>
      )}
      {!service && location && (
        <div className="detail place" dir="auto">
          {location}
        </div>
      )}
      {time && (
        <div className="detail time" dir="auto">
          {time}
        </div>
      )}
    </div>
  );
});
