import {
  eventTimeText,
  isRTL,
  localized,
  scrollIntoViewIfNeeded,
  type EventOccurrence,
} from 'quenby-exports';
import {
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
  type HTMLAttributes,
  type KeyboardEvent,
  type MouseEvent,
  type RefObject,
} from 'react';
import { DEFAULT_DRAG_CONFIG, type HitZone, type TimeAxis } from './calendar-drag-types';
import { canDragEvent, detectHitZone } from './calendar-drag-utils';
import { focusCalendar } from './calendar-event-container';

export interface EventBoxGestures {
  readonly event: EventOccurrence;
  /** To be brought into sight, and reported once it is. */
  readonly focused: boolean;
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

interface EventBox {
  readonly isDraggable: boolean;
  readonly cursor: HitZone['cursor'] | undefined;
  readonly attributes: HTMLAttributes<HTMLDivElement> & {
    readonly ref: RefObject<HTMLDivElement | null>;
  };
}

/** What the box of an event does in every view: it is pressed, dragged, and brought into sight. */
export function useEventBox(
  gestures: EventBoxGestures,
  direction: TimeAxis,
  timeAt: (mouseEvent: MouseEvent) => number,
): EventBox {
  const { event, focused, isCalendarReadOnly, onClick, onDoubleClick, onFocused, onDragStart } =
    gestures;
  const { edgeZoneSize = DEFAULT_DRAG_CONFIG.edgeZoneSize } = gestures;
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
    // The first day of an event may be at its right.
    const x = isRTL ? bounds.left + bounds.right - clientX : clientX;
    return detectHitZone(x, clientY, bounds, edgeZoneSize, direction);
  };
  const press = (mouseEvent: MouseEvent) => {
    const zone = zoneUnder(mouseEvent);
    if (!zone || mouseEvent.button !== 0) return;
    // Would select text, and give the focus to a box that goes when its event moves.
    mouseEvent.preventDefault();
    focusCalendar(mouseEvent.currentTarget);
    onDragStart?.(event, mouseEvent, zone, timeAt(mouseEvent));
  };
  const pressKey = (key: KeyboardEvent<HTMLDivElement>) => {
    if (key.target !== key.currentTarget || !['Enter', ' '].includes(key.key)) return;
    key.preventDefault();
    key.stopPropagation();
    if (key.key === 'Enter') onDoubleClick?.(event);
    else key.currentTarget.click();
  };
  const attributes = {
    id: event.id,
    ref: element,
    role: 'button',
    'aria-label': inWords(event),
    tabIndex: 0,
    onMouseMove: (mouseEvent: MouseEvent) => setCursor(zoneUnder(mouseEvent)?.cursor),
    onMouseLeave: () => setCursor(undefined),
    onMouseDown: press,
    onClick(mouseEvent: MouseEvent) {
      mouseEvent.stopPropagation();
      onClick?.(mouseEvent, event);
    },
    onDoubleClick(mouseEvent: MouseEvent) {
      mouseEvent.stopPropagation();
      onDoubleClick?.(event);
    },
    onKeyDown: pressKey,
  };
  return { isDraggable, cursor, attributes };
}

/** For somebody who hears the calendar: a box tells by its place when the event is. */
function inWords(event: EventOccurrence): string {
  const { day, time } = eventTimeText(event);
  const title = event.title || localized('(No title)');
  const words = [title, day, time, event.location, event.isCancelled && localized('Cancelled')];
  return words.filter(Boolean).join(', ');
}
