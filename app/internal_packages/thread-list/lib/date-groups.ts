import { DateUtils, localized } from 'quenby-exports';

const DAY_MS = 24 * 60 * 60 * 1000;
/** A larger number cannot be seconds: it would lie tens of thousands of years ahead. */
const LEAST_MILLISECONDS = 10 ** 12;

const month = new DateUtils.LocalDateFormat({ month: 'long' });
const monthAndYear = new DateUtils.LocalDateFormat({
  month: 'long',
  year: 'numeric',
});

/** Under which heading a conversation stands when the newest ones come first. */
export function dateBucketLabel(timestamp: Date | number, now = new Date()): string {
  const time = millisecondsOf(timestamp);
  if (!time) return localized('Older');

  const startOfToday = new Date(now).setHours(0, 0, 0, 0);
  const daysSinceMonday = (now.getDay() + 6) % 7;
  const startOfWeek = startOfToday - daysSinceMonday * DAY_MS;
  if (time >= startOfToday) return localized('Today');
  if (time >= startOfToday - DAY_MS) return localized('Yesterday');
  if (time >= startOfWeek) return localized('This week');
  if (time >= startOfWeek - 7 * DAY_MS) return localized('Last week');
  if (time >= startOfMonth(now, 0)) return localized('This month');
  if (time >= startOfMonth(now, -1)) return localized('Last month');

  const date = new Date(time);
  const isThisYear = date.getFullYear() === now.getFullYear();
  return (isThisYear ? month : monthAndYear).format(date);
}

function millisecondsOf(timestamp: Date | number): number {
  const time = Number(timestamp);
  const isSeconds = typeof timestamp === 'number' && time < LEAST_MILLISECONDS;
  return isSeconds ? time * 1000 : time;
}

function startOfMonth(now: Date, offset: number): number {
  return new Date(now.getFullYear(), now.getMonth() + offset, 1).getTime();
}
