import { DateUtils, localized } from 'quenby-exports';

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

  const daysSinceMonday = (now.getDay() + 6) % 7;
  if (time >= startOfDay(now, 0)) return localized('Today');
  if (time >= startOfDay(now, -1)) return localized('Yesterday');
  if (time >= startOfDay(now, -daysSinceMonday)) return localized('This week');
  if (time >= startOfDay(now, -daysSinceMonday - 7)) return localized('Last week');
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

/** When the clocks change, a day has 23 or 25 hours. */
function startOfDay(now: Date, offset: number): number {
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + offset).getTime();
}

function startOfMonth(now: Date, offset: number): number {
  return new Date(now.getFullYear(), now.getMonth() + offset, 1).getTime();
}
