import { dayjs } from 'quenby-exports';
import { dayStart } from './grid-days';

/** Weeks begin with another day in other countries. */

/** How many days of its week lie before a date. */
export const dayOfWeek = (date: Date) =>
  (date.getDay() - dayjs.localeData().firstDayOfWeek() + 7) % 7;

export const weekStart = (date: Date) => dayStart(date, -dayOfWeek(date));
