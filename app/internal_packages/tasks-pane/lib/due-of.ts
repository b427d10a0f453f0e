import type { Todo } from 'quenby-exports';

const WHOLE_DAY = /^DUE(?:;[^:\r\n\u2028\u2029]*)?:(\d{4})(\d\d)(\d\d)\s*$/m;

/**
 * When a task is due, in seconds since 1970; 0 for one without a date. One that names only a day is due by
 * its end here: the engine that has read the task may run in another time zone, where it ends earlier or later.
 */
export function dueOf({ ics = '', due }: Todo): number {
  const [, year, month, day] = WHOLE_DAY.exec(ics) ?? [];
  if (!year) return due || 0;
  return new Date(Number(year), Number(month) - 1, Number(day) + 1).getTime() / 1000 - 1;
}
