import ICAL from 'ical.js';
import { type ClockTime, clockOf, DAY } from './clock';
import { firstMovedDay, lastMovedDay, movedDay, type MonthMove } from './month-move';
import { clockAt, instantOf } from './time-zones';

/** By what the dates of a series are told: the clocks of a zone, or whole days of the calendar. */
export interface SeriesClock {
  /** Null for those of this computer. */
  readonly zone: ICAL.Timezone | null;
  readonly isAllDay: boolean;
}

/** New times for all dates of a series. Each moves by the same on the clock, wherever clocks change. */
export interface SeriesMove {
  readonly from: SeriesClock;
  readonly to: SeriesClock;
  /** Of the first date, before. */
  readonly start: ClockTime;
  readonly shift: number;
  /** How many days of the calendar that makes. */
  readonly days: number;
  /** Of a series that has one date a month or a year. */
  readonly inMonths?: MonthMove | null;
}

export function seriesMove(
  { start, ...from }: SeriesClock & { readonly start: ClockTime },
  to: SeriesClock,
  shift: number,
): SeriesMove {
  const days = Math.floor((start + shift) / DAY) - Math.floor(start / DAY);
  return { from, to, start, shift, days };
}

/** What the series' clocks show after the move at a moment that was named before it. */
export function movedClock(time: ICAL.Time, move: SeriesMove): ClockTime {
  const { clock, shift } = namedClock(time, move);
  const day = move.inMonths && movedDay(move.inMonths, clock);
  return day == null ? clock + shift : day + timeOfDay(clock + shift);
}

export function movedStart({ start, shift, inMonths }: SeriesMove): ClockTime {
  return inMonths ? firstMovedDay(inMonths, start) + timeOfDay(start + shift) : start + shift;
}

/** The same for the end of a series, which need not be one of its dates. */
export function movedEnd(time: ICAL.Time, move: SeriesMove): ClockTime {
  const { clock } = namedClock(time, move);
  if (!move.inMonths || movedDay(move.inMonths, clock) !== null) return movedClock(time, move);
  return lastMovedDay(move.inMonths, clock) + DAY - 1;
}

function namedClock(time: ICAL.Time, { from, shift, days }: SeriesMove) {
  // Some programs name the day alone, of a series that has a time.
  if (time.isDate) return { clock: clockOf(time), shift: from.isAllDay ? shift : days * DAY };
  const isFloating = time.zone === ICAL.Timezone.localTimezone;
  return { clock: isFloating ? clockOf(time) : clockAt(instantOf(time), from.zone), shift };
}

const timeOfDay = (clock: ClockTime) => ((clock % DAY) + DAY) % DAY;
