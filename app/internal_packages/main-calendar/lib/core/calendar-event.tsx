import { InjectedComponentSet } from 'quenby-component-kit';
import {
  calcEventColors,
  type EventOccurrence,
  extractMeetingDomain,
  localized,
  scrollIntoViewIfNeeded,
} from 'quenby-exports';
import {
  type CSSProperties,
  type KeyboardEvent,
  memo,
  type MouseEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { DEFAULT_DRAG_CONFIG, type HitZone, isDragPreview } from './calendar-drag-types';
import { canDragEvent, detectHitZone, formatDragPreviewTime } from './calendar-drag-utils';
import { focusCalendar, timeUnderPointer } from './calendar-event-container';
import { RecurringIcon } from './calendar-icons';
import { type EventBoxPlace, styleOfBox } from './event-box-place';
import { formatEventTimeRange } from './event-time-range';

interface CalendarEventProps extends EventBoxPlace {
  readonly event: EventOccurrence;
  readonly selected: boolean;
  /** To be brought into sight, and reported once it is. */
  readonly focused: boolean;
  readonly isDragging?: boolean;
  /** Packages have registered components for the boxes of events. */
  readonly hasAddOns?: boolean;
  /** How much of each end changes the event's length, in pixels. */
  readonly edgeZoneSize?: number;
  readonly isCalendarReadOnly?: boolean;
  readonly onClick?: (mouseEvent: MouseEvent, event: EventOccurrence) => void;
  readonly onDoubleClick?: (event: EventOccurrence) => void;
  readonly onFocused?: (event: EventOccurrence) => void;
  /** Without it the event cannot be dragged. */
  readonly onDragStart?: (
    event: EventOccurrence,
    mouseEvent: MouseEvent,
    hitZone: HitZone,
    time: number,
  ) => void;
}

export const EVENT_ADD_ONS = { role: 'Calendar:Event' };

/** The box of an event among the hours of a day, or in the row of whole days. */
export const CalendarEvent = memo(function CalendarEvent(props: CalendarEventProps) {
  return isDragPreview(props.event) ? <PreviewBox {...props} /> : <EventBox {...props} />;
});

function EventBox(props: CalendarEventProps) {
  const {
    event,
    direction = 'vertical',
    selected,
    focused,
    isDragging,
    isCalendarReadOnly,
    hasAddOns,
  } = props;
  const { edgeZoneSize = DEFAULT_DRAG_CONFIG.edgeZoneSize } = props;
  const { onClick, onDoubleClick, onFocused, onDragStart } = props;
  const { isCancelled, isPending, isRecurring, isException } = event;
  const element = useRef<HTMLDivElement>(null);
  const [cursor, setCursor] = useState<HitZone['cursor']>();
  const isDraggable = onDragStart !== undefined && canDragEvent(event, isCalendarReadOnly);

  const reportFocus = useEffectEvent(() => onFocused?.(event));
  useEffect(() => {
    if (!focused) return;
    scrollIntoViewIfNeeded(element.current);
    reportFocus();
  }, [focused]);

  useLayoutEffect(() => {
    const box = element.current!;
    return () => {
      // The next arrow key shall still reach the event, which may be in another column now.
      if (box === document.activeElement) focusCalendar(box);
    };
  }, []);

  const zoneUnder = ({ clientX, clientY, currentTarget }: MouseEvent): HitZone | undefined => {
    if (!isDraggable || edgeZoneSize === 0) return undefined;
    const bounds = currentTarget.getBoundingClientRect();
    return detectHitZone(clientX, clientY, bounds, edgeZoneSize, direction);
  };
  const press = (mouseEvent: MouseEvent) => {
    const zone = zoneUnder(mouseEvent);
    if (!zone || mouseEvent.button !== 0) return;
    // Would select text, and give the focus to a box that goes when its event moves.
    mouseEvent.preventDefault();
    focusCalendar(mouseEvent.currentTarget);
    onDragStart?.(event, mouseEvent, zone, timeUnderPointer(mouseEvent) ?? event.start);
  };
  const pressKey = (key: KeyboardEvent<HTMLDivElement>) => {
    if (key.target !== key.currentTarget || !['Enter', ' '].includes(key.key)) return;
    key.preventDefault();
    key.stopPropagation();
    if (key.key === 'Enter') onDoubleClick?.(event);
    else key.currentTarget.click();
  };

  const classes = [
    `calendar-event ${direction}`,
    selected && 'selected',
    isCancelled && 'cancelled',
    isPending && 'pending',
    isDragging && 'dragging',
    isDraggable && 'draggable',
  ];
  return (
    <div
      id={event.id}
      ref={element}
      className={classes.filter(Boolean).join(' ')}
      style={{ ...styleOfBox(event, props), ...colorsOf(event), cursor }}
      role="button"
      tabIndex={0}
      onMouseMove={mouseEvent => setCursor(zoneUnder(mouseEvent)?.cursor)}
      onMouseLeave={() => setCursor(undefined)}
      onMouseDown={press}
      onClick={mouseEvent => {
        mouseEvent.stopPropagation();
        onClick?.(mouseEvent, event);
      }}
      onDoubleClick={mouseEvent => {
        mouseEvent.stopPropagation();
        onDoubleClick?.(event);
      }}
      onKeyDown={pressKey}
    >
      {direction === 'vertical' && isRecurring && !isCancelled && !isException && <RecurringIcon />}
      {isException && !isCancelled && <div className="modified-tag">{localized('Modified')}</div>}
      <div className="title">{event.title}</div>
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
  const { direction = 'vertical' } = place;
  return (
    <div
      className={`calendar-event drag-preview ${direction}`}
      style={{ ...styleOfBox(event, place), ...colorsOf(event) }}
    >
      <div className="title">{event.title}</div>
      <div className="preview-time">
        {formatDragPreviewTime(event.start, event.end, event.isAllDay)}
      </div>
    </div>
  );
}

const EventDetails = memo(function EventDetails({ event }: { readonly event: EventOccurrence }) {
  const { start, end, isAllDay, location, description } = event;
  const service = extractMeetingDomain(location, description);
  const time = formatEventTimeRange(start, end, isAllDay);
  if (!service && !location && !time) return null;
  return (
    <div className="details">
      {service && <div className="detail meeting">{service}</div>}
      {!service && location && <div className="detail place">{location}</div>}
      {time && <div className="detail time">{time}</div>}
    </div>
  );
});

/** For the style sheet. */
function colorsOf({ calendarId }: EventOccurrence): CSSProperties {
  const { band, text, background } = calcEventColors(calendarId);
  return {
    '--event-band': band,
    '--event-text': text,
    '--event-background': background,
  } as CSSProperties;
}
