import { DateUtils, type EventOccurrence, occurrenceKey } from 'quenby-exports';
import type {
  DragConfig,
  DragPreviewEvent,
  DragState,
  HitZone,
  TimeAxis,
} from './calendar-drag-types';
import { dateOf, daysApart, dayStart, sameTimeOn, unixOf } from './grid-days';
import { isInAllDayRow } from './week-view-helpers';

/** Moving events with the mouse, and changing their length. Times are in seconds since 1970. */

interface Span {
  readonly start: number;
  readonly end: number;
}

type Bounds = Pick<DOMRectReadOnly, 'left' | 'right' | 'top' | 'bottom'>;

export function detectHitZone(
  mouseX: number,
  mouseY: number,
  bounds: Bounds,
  edgeZoneSize: number,
  direction: TimeAxis,
): HitZone {
  const isVertical = direction === 'vertical';
  const fromStart = isVertical ? mouseY - bounds.top : mouseX - bounds.left;
  const fromEnd = isVertical ? bounds.bottom - mouseY : bounds.right - mouseX;
  // A short event can still be moved.
  const edge = Math.min(edgeZoneSize, (fromStart + fromEnd) / 3);
  const cursor = isVertical ? 'ns-resize' : 'ew-resize';
  if (fromStart < edge) return { mode: 'resize-start', cursor };
  if (fromEnd < edge) return { mode: 'resize-end', cursor };
  return { mode: 'move', cursor: 'grab' };
}

export const isDragThresholdExceeded = (
  initialX: number,
  initialY: number,
  currentX: number,
  currentY: number,
  threshold: number,
) => Math.hypot(currentX - initialX, currentY - initialY) >= threshold;

/** What a press on an event begins. It is no drag yet. */
export function createDragState(
  event: EventOccurrence,
  { mode }: HitZone,
  mouseTime: number,
  mouseX: number,
  mouseY: number,
  _config: DragConfig,
): DragState {
  const { start, end } = event;
  // The start of an event goes to the pointer itself.
  const held = { move: start, 'resize-start': mouseTime, 'resize-end': end }[mode];
  return {
    mode,
    event,
    originalStart: start,
    originalEnd: end,
    clickOffset: mouseTime - held,
    initialMouseTime: mouseTime,
    initialMouseX: mouseX,
    initialMouseY: mouseY,
    previewStart: start,
    previewEnd: end,
    isDragging: false,
  };
}

/** The same object when the pointer's move changes nothing, so that nothing is drawn anew. */
export function updateDragState(
  state: DragState,
  mouseTime: number,
  mouseX: number,
  mouseY: number,
  containerType: string | undefined,
  config: DragConfig,
): DragState {
  const { isDragging, initialMouseX, initialMouseY } = state;
  const hasBegun =
    isDragging ||
    isDragThresholdExceeded(initialMouseX, initialMouseY, mouseX, mouseY, config.dragThreshold);
  if (!hasBegun) return state;
  // Whole days stay whole days, also when the pointer leaves their row.
  const isByTime = containerType === 'day-column' && !isInAllDayRow(state.event);
  const { start, end } = isByTime
    ? draggedByTime(state, mouseTime, config)
    : draggedByDay(state, mouseTime);
  if (isDragging && start === state.previewStart && end === state.previewEnd) return state;
  return { ...state, isDragging: true, previewStart: start, previewEnd: end };
}

function draggedByTime(
  { mode, originalStart, originalEnd, clickOffset }: DragState,
  mouseTime: number,
  { snapInterval, minDuration }: DragConfig,
): Span {
  const moved = snapToInterval(mouseTime - clickOffset, snapInterval);
  switch (mode) {
    case 'move':
      return { start: moved, end: moved + originalEnd - originalStart };
    case 'resize-start':
      return { start: Math.min(moved, originalEnd - minDuration), end: originalEnd };
    case 'resize-end':
      return { start: originalStart, end: Math.max(moved, originalStart + minDuration) };
  }
}

/** A day more is the same time on the next date, whatever hours the days between have. */
function draggedByDay(state: DragState, mouseTime: number): Span {
  const { mode, event, originalStart, originalEnd, initialMouseTime } = state;
  // In the month an event has a box on each of its days: a twitch on one of them must change nothing.
  const moved = daysApart(dateOf(initialMouseTime), dateOf(mouseTime));
  if (moved === 0) return { start: originalStart, end: originalEnd };
  const [first, end] = [dateOf(originalStart), dateOf(originalEnd)];
  // The midnight at which an event ends belongs to no day of it.
  const last = dateOf(Math.max(originalStart, originalEnd - 1));
  const length = daysApart(first, last);
  // A night's event has its end earlier on the clock than its start, and can lose no day.
  const spare = sameTimeOn(first, length) < end ? length : Math.max(0, length - 1);
  const toPointer = daysApart(first, dateOf(mouseTime));
  let [startDays, endDays] = [0, 0];
  if (mode === 'move') startDays = endDays = moved;
  if (mode === 'resize-start') startDays = Math.min(toPointer, spare);
  if (mode === 'resize-end') endDays = Math.max(toPointer - length, -spare);
  if (startDays === 0 && endDays === 0) return { start: originalStart, end: originalEnd };

  const start = unixOf(sameTimeOn(first, startDays));
  // Not by the time at which it ends: where clocks change at midnight, that is 1 o'clock once a year.
  if (event.isAllDay) return { start, end: unixOf(dayStart(last, endDays + 1)) - 1 };
  return { start, end: unixOf(sameTimeOn(end, endDays)) };
}

/** The nearest multiple; of two equally near ones the later. */
export const snapToInterval = (timestamp: number, intervalSeconds: number) =>
  Math.floor(timestamp / intervalSeconds + 0.5) * intervalSeconds;

/** Whole days as the calendar keeps them: from midnight to the midnight after the last day. */
export const snapAllDayTimes = (start: number, end: number): Span => ({
  start: unixOf(dayStart(dateOf(start))),
  end: unixOf(dayStart(dateOf(end), 1)),
});

export const createDragPreviewEvent = ({
  event,
  previewStart,
  previewEnd,
}: DragState): DragPreviewEvent => ({
  ...event,
  id: `${event.id}-drag-preview`,
  start: previewStart,
  end: previewEnd,
  isDragPreview: true,
});

/** What a view draws: the events, with the preview last in place of the one that is being dragged. */
export function getEventsWithDragPreview(
  events: readonly EventOccurrence[],
  dragState: DragState | null,
): readonly EventOccurrence[] {
  if (!dragState?.isDragging) return events;
  const dragged = occurrenceKey(dragState.event);
  const others = events.filter(event => occurrenceKey(event) !== dragged);
  return [...others, createDragPreviewEvent(dragState)];
}

export const canDragEvent = ({ isCancelled }: EventOccurrence, isCalendarReadOnly = false) =>
  !isCalendarReadOnly && !isCancelled;

export function formatDragPreviewTime(start: number, end: number, isAllDay: boolean): string {
  const pattern = isAllDay ? DateUtils.DATE_FORMAT_SHORT_DAY : 'LT';
  const write = (unix: number) => DateUtils.format(dateOf(unix), pattern)!;
  // Whole days may end with their last second, or with the midnight after it.
  const [from, to] = [write(start), write(isAllDay ? end - 1 : end)];
  return isAllDay && from === to ? from : `${from} - ${to}`;
}
