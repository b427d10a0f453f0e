import { dateOf } from './grid-days';

/** "9 – 10:30AM" for the box of an event; null when that is too short for a second line. */
export function formatEventTimeRange(start: number, end: number, isAllDay: boolean): string | null {
  if (isAllDay || end - start < 3600) return null;
  const [from, to] = [dateOf(start), dateOf(end)];
  const isSameHalf = halfOf(from) === halfOf(to);
  return `${clockTime(from)}${isSameHalf ? '' : halfOf(from)} – ${clockTime(to)}${halfOf(to)}`;
}

const halfOf = (date: Date) => (date.getHours() < 12 ? 'AM' : 'PM');

function clockTime(date: Date): string {
  const minutes = date.getMinutes();
  const hour = date.getHours() % 12 || 12;
  return minutes === 0 ? `${hour}` : `${hour}:${String(minutes).padStart(2, '0')}`;
}
