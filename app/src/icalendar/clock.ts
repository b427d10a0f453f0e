import ICAL from 'ical.js';

/**
 * What a clock on the wall shows, as seconds since 1970 in which every day has 86,400 of them. Days
 * and hours can be added to it without a thought of time zones.
 */
export type ClockTime = number;

export const DAY = 86_400;

export function clockOf(time: ICAL.Time): ClockTime {
  return clockTime(time.year, time.month, time.day, time.hour, time.minute, time.second);
}

/** Months count from 1; days and hours beyond their range run over into the next. */
export function clockTime(
  year: number,
  month: number,
  day: number,
  hour = 0,
  minute = 0,
  second = 0,
): ClockTime {
  const time = new Date(0);
  // Not Date.UTC, which takes the year 26 for 1926.
  time.setUTCFullYear(year, month - 1, day);
  time.setUTCHours(hour, minute, second);
  return time.getTime() / 1000;
}

/** The same clock time as the runtime's own date, whose UTC fields show it. */
export const asDate = (clock: ClockTime) => new Date(clock * 1000);
