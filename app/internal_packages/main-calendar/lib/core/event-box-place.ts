import type { CSSProperties } from 'react';
import type { EventOccurrence } from 'quenby-exports';
import type { TimeAxis } from './calendar-drag-types';
import { clockDays, dateOf, daysApart } from './grid-days';

/** Where among the others a box stands, and in what it stands. */
export interface EventBoxPlace {
  /** The first and the last second of its container, in seconds since 1970. */
  readonly scopeStart: number;
  readonly scopeEnd: number;
  readonly direction?: TimeAxis;
  /** Its lane, from 1. */
  readonly order?: number;
  /** The lanes that share the width. */
  readonly concurrentEvents?: number;
  /** Of a lane, in pixels; -1 for lanes that share the width. */
  readonly fixedSize?: number;
}

type Times = Pick<EventOccurrence, 'start' | 'end'>;

/** The box of an event within its container. What lies outside of that is left out. */
export function styleOfBox({ start, end }: Times, place: EventBoxPlace): CSSProperties {
  const { direction = 'vertical', order = 1, concurrentEvents = 1, fixedSize = -1 } = place;
  const firstDay = dateOf(place.scopeStart);
  const days = daysApart(firstDay, dateOf(place.scopeEnd)) + 1;
  const within = (unix: number) => Math.min(1, Math.max(0, clockDays(firstDay, unix) / days));
  const from = within(start);
  // An hour that the clock shows twice can put the end before the start.
  const length = Math.max(0, within(end) - from);

  const lane = order - 1;
  const [across, size] =
    fixedSize === -1
      ? [percent(lane / concurrentEvents), percent(1 / concurrentEvents)]
      : [fixedSize * lane, fixedSize];
  return direction === 'vertical'
    ? { top: percent(from), height: percent(length), insetInlineStart: across, width: size }
    : { insetInlineStart: percent(from), width: percent(length), top: across, height: size };
}

const percent = (share: number) => `${share * 100}%`;
