import { dayjs, localized } from 'quenby-exports';

/** What the dashboard looks at. */
export interface Timespan {
  readonly id: string;
  readonly startDate: Date;
  readonly endDate: Date;
  /** Of the calendar, the first and the last included. */
  readonly days: number;
}

export interface TimespanOption {
  readonly id: string;
  readonly name: string;
}

export const DEFAULT_TIMESPAN_ID = '14';
export const DIVIDER_ID = '-';
const DAY_MS = 86_400_000;

export function getTimespanOptions(): readonly TimespanOption[] {
  const months = [0, 1, 2].map(monthsAgo => ({
    id: `month-${monthsAgo}`,
    name: dayjs().subtract(monthsAgo, 'month').format(localized('MMMM YYYY')),
  }));
  return [
    { id: '0', name: localized('Today') },
    { id: '7', name: localized('Last 7 Days') },
    { id: '14', name: localized('Last 2 Weeks') },
    { id: '28', name: localized('Last 4 Weeks') },
    { id: DIVIDER_ID, name: DIVIDER_ID },
    ...months,
  ];
}

/** Leaves out the first minute, and the last one of months that are over. */
export function getTimespanStartEnd(id: string): readonly [start: Date, end: Date] {
  const now = dayjs();
  const monthsAgo = id.startsWith('month-') ? Number(id.slice('month-'.length)) : null;
  if (monthsAgo === null) {
    const start = now.startOf('day').subtract(Math.max(0, Number(id) - 1), 'day');
    return [start.add(1, 'minute').toDate(), now.toDate()];
  }
  const month = now.startOf('month');
  const start = month.subtract(monthsAgo, 'month').add(1, 'minute');
  const end = month.subtract(monthsAgo - 1, 'month').subtract(1, 'minute');
  return [start.toDate(), (monthsAgo === 0 ? now : end).toDate()];
}

export function timespanOf(id: string): Timespan {
  const [startDate, endDate] = getTimespanStartEnd(id);
  return { id, startDate, endDate, days: daysBetween(startDate, endDate) + 1 };
}

/** In days of the calendar: when the clocks change, one has 23 hours or 25. */
export function daysBetween(start: Date, end: Date): number {
  return dayNumber(end) - dayNumber(start);
}

const dayNumber = (date: Date) =>
  Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / DAY_MS;
