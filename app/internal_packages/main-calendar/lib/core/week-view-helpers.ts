import type { EventOccurrence } from 'quenby-exports';
import { DAY_DUR, dayStart, unixOf } from './grid-days';

/** Where the boxes of the day and week views go. */

export { DAY_DUR };
/** Seconds in one interval of the grid. */
export const TICK_STEP = 1800;
export const TICKS_PER_DAY = DAY_DUR / TICK_STEP;

export interface EventOverlap {
  /** Into how many equal shares the width is divided for this event. */
  readonly concurrentEvents: number;
  /** Its share from the left, or its row from the top; null for one that takes no time. */
  readonly order: number | null;
}
export type OverlapById = Readonly<Record<string, EventOverlap>>;

type Placed = Pick<EventOccurrence, 'id' | 'start' | 'end'>;

/** Events that run at the same time stand beside each other, and each keeps its place to its end. */
export function overlapForEvents(events: readonly Placed[]): OverlapById {
  const changes = new Map<number, Placed[]>();
  for (const event of events) {
    for (const moment of [event.start, event.end]) {
      changes.set(moment, [...(changes.get(moment) ?? []), event]);
    }
  }
  const overlaps: Record<string, EventOverlap> = {};
  const running = new Set<string>();
  let ongoing: Placed[] = [];
  for (const moment of [...changes.keys()].sort((one, other) => one - other)) {
    for (const event of changes.get(moment)!) {
      if (event.start === moment && !running.has(event.id)) {
        overlaps[event.id] = { concurrentEvents: 1, order: null };
        ongoing.push(event);
        running.add(event.id);
      }
      if (event.end === moment) running.delete(event.id);
    }
    ongoing = ongoing.filter(({ id }) => running.has(id));
    const concurrentEvents = findMaxConcurrent(ongoing, overlaps);
    for (const { id } of ongoing) {
      const order = overlaps[id]!.order ?? findAvailableOrder(ongoing, overlaps);
      overlaps[id] = { concurrentEvents, order };
    }
  }
  return overlaps;
}

export function findMaxConcurrent(ongoing: readonly Placed[], overlaps: OverlapById): number {
  return Math.max(1, ongoing.length, ...ongoing.map(({ id }) => overlaps[id]!.concurrentEvents));
}

export function findAvailableOrder(ongoing: readonly Placed[], overlaps: OverlapById): number {
  const taken = new Set(ongoing.map(({ id }) => overlaps[id]!.order));
  let order = 1;
  while (taken.has(order)) order += 1;
  return order;
}

export const maxConcurrentEvents = (overlaps: OverlapById) =>
  Math.max(-1, ...Object.values(overlaps).map(({ concurrentEvents }) => concurrentEvents));

/** All-day events under "allDay", the others under each day that they touch, by its Unix second. */
export function eventsGroupedByDay(
  events: readonly EventOccurrence[],
  days: readonly Date[],
): Record<string, EventOccurrence[]> {
  const spans = days.map(day => ({ start: unixOf(day), end: unixOf(dayStart(day, 1)) }));
  const groups: Record<string, EventOccurrence[]> = { allDay: [] };
  for (const { start } of spans) groups[start] = [];
  for (const event of events) {
    if (isInAllDayRow(event)) {
      groups.allDay!.push(event);
      continue;
    }
    for (const { start, end } of spans) {
      const hasStarted = event.start < end;
      // What begins and ends at midnight belongs to the day that begins.
      const isOver = event.end <= start && !(event.start === event.end && event.start === start);
      if (hasStarted && !isOver) groups[start]!.push(event);
    }
  }
  return groups;
}

/** A meeting that lasts for days would fill their columns. */
export const isInAllDayRow = ({ isAllDay, start, end }: EventOccurrence) =>
  isAllDay || end - start >= DAY_DUR - 1;

export interface Tick {
  readonly time: Date;
  /** In pixels from the top of the grid. */
  readonly y: number;
}

/** The lines of the full hours ("major"), or of the half ones. */
export function* tickGenerator(kind: 'major' | 'minor', intervalHeight: number): Generator<Tick> {
  for (let offset = kind === 'major' ? 0 : TICK_STEP; offset <= DAY_DUR; offset += 3600) {
    // A day on which no clock changes.
    const time = new Date(2015, 1, 1, 0, 0, offset);
    yield { time, y: (offset / TICK_STEP) * intervalHeight };
  }
}
