import { DateUtils, dayjs } from 'quenby-exports';
import { dateOf } from './grid-days';

/** "9 – 10:30AM" for the box of an event; null when that is too short for a second line. */
export function formatEventTimeRange(start: number, end: number, isAllDay: boolean): string | null {
  if (isAllDay || end - start < 3600) return null;
  const [from, to] = [dateOf(start), dateOf(end)];
  if (!hasShortHalves()) return `${write(from, 'LT')} – ${write(to, 'LT')}`;
  const isSameHalf = halfOf(from) === halfOf(to);
  return `${clockTime(from)}${isSameHalf ? '' : halfOf(from)} – ${clockTime(to)}${halfOf(to)}`;
}

const write = (date: Date, pattern: string) => DateUtils.format(date, pattern)!;

/** Elsewhere clocks count to 24, or the halves of the day are words with a place of their own. */
const hasShortHalves = () =>
  !DateUtils.uses24HourClock() &&
  /a/i.test(dayjs.localeData().longDateFormat('LT')) &&
  /^[AP]M$/.test(halfOf(new Date()));

const halfOf = (date: Date) => write(date, 'A');

const clockTime = (date: Date) => write(date, date.getMinutes() === 0 ? 'h' : 'h:mm');
