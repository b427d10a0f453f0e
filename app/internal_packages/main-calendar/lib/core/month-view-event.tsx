/*
 * Draws one event as a single line in a cell of the month. The preview of a drag gets a plain box
 * with title and time, which answers to no gestures. Any other event gets a chip, for which
 * useEventBox turns the gesture handlers into attributes, a cursor and the answer whether it can
 * be dragged. The memo holds only as long as callers pass the same event and handlers again.
 */
import type { EventOccurrence } from 'quenby-exports';
import { memo } from 'react';
import { isDragPreview } from './calendar-drag-types';
import { formatDragPreviewTime } from './calendar-drag-utils';
import { timeUnderPointer } from './calendar-event-container';
import { RecurringIcon } from './calendar-icons';
import { colorsOf } from './event-colors';
import { useEventBox, type EventBoxGestures } from './use-event-box';

interface MonthViewEventProps extends EventBoxGestures {
  readonly selected: boolean;
  readonly isDragging?: boolean;
}

/** One line for an event on one of its days. */
export const MonthViewEvent = memo(function MonthViewEvent(props: MonthViewEventProps) {
  return isDragPreview(props.event) ? <Preview event={props.event} /> : <Chip {...props} />;
});

/**
 * What is left after taking out the two marks for the looks is handed to useEventBox whole.
 */
function Chip({ selected, isDragging, ...gestures }: MonthViewEventProps) {
  const { event } = gestures;
  const { isCancelled, isPending, isRecurring, isException, title } = event;
  // An event of several days has a chip in each of its cells, so the cell under the pointer says
  // on which day it was pressed. The event's start serves where no time is found there.
  const box = useEventBox(
    gestures,
    'horizontal',
    mouseEvent => timeUnderPointer(mouseEvent) ?? event.start,
  );
  const classes = [
    'month-view-event',
    selected && 'selected',
    isPending && 'pending',
    isDragging && 'dragging',
    box.isDraggable && 'draggable',
  ];
  return (
    <div
      {...box.attributes}
      className={classes.filter(Boolean).join(' ')}
      style={{ ...colorsOf(event), cursor: box.cursor }}
      title={title}
    >
      <span className="title" dir="auto">
        {title}
      </span>
      {isRecurring && !isCancelled && !isException && <RecurringIcon size={9} />}
    </div>
  );
}

function Preview({ event }: { readonly event: EventOccurrence }) {
  const { title, start, end, isAllDay } = event;
  return (
    <div className="month-view-event drag-preview" style={colorsOf(event)}>
      <span className="title">{title}</span>
      <span className="preview-time">{formatDragPreviewTime(start, end, isAllDay)}</span>
    </div>
  );
}
