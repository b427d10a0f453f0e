/**
 * The calendar's grid shows clock time: 9 o'clock stands at 9 also on the days that have 23 or 25 hours.
 * Times are in seconds since 1970, days begin at local midnight.
 */

/** What a clock counts in a day. */
export const DAY_DUR = 86_400;

export const unixOf = (date: Date) => Math.floor(date.getTime() / 1000);
export const dateOf = (unix: number) => new Date(unix * 1000);

/** The beginning of the day, or of one some days before or after it. */
export function dayStart(date: Date, distance = 0): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + distance);
}

/** The same time of the clock on another day. */
export function sameTimeOn(date: Date, distance: number): Date {
  const moved = new Date(date);
  moved.setDate(moved.getDate() + distance);
  return moved;
}

/** How many days later the other date is, whatever the clocks say. */
export const daysApart = (date: Date, later: Date) =>
  // Days of 23 or 25 hours are days all the same.
  Math.round((dayStart(later).getTime() - dayStart(date).getTime()) / 86_400_000);

/** The days from one to another, both included. */
export function daysBetween(first: Date, last: Date): Date[] {
  const days: Date[] = [];
  for (let day = dayStart(first); day <= last; day = dayStart(day, 1)) days.push(day);
  return days;
}

/** How far down a day's column a moment stands, from 0 to 1; moments of other days lie at its ends. */
export function shareOfDay(unix: number, day: Date): number {
  const moment = dateOf(unix);
  if (moment < day) return 0;
  if (moment >= dayStart(day, 1)) return 1;
  const minutes = moment.getHours() * 60 + moment.getMinutes();
  return (minutes * 60 + moment.getSeconds()) / DAY_DUR;
}

/** The moment that stands there. */
export function momentAtShare(day: Date, share: number): number {
  const seconds = Math.min(1, Math.max(0, share)) * DAY_DUR;
  const [year, month, date] = [day.getFullYear(), day.getMonth(), day.getDate()];
  return new Date(year, month, date, 0, 0, 0, seconds * 1000).getTime() / 1000;
}

/** From the beginning of a day to a moment, in days of the clock: 9 o'clock on the day after is 1.375. */
export function clockDays(day: Date, unix: number): number {
  const itsDay = dayStart(dateOf(unix));
  return daysApart(day, itsDay) + shareOfDay(unix, itsDay);
}
