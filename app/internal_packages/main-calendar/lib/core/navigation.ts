import { CalendarView } from 'quenby-exports';
import { sameTimeOn } from './grid-days';

const DAYS_OF_VIEW: Readonly<Record<string, number>> = {
  [CalendarView.DAY]: 1,
  [CalendarView.WEEK]: 7,
  [CalendarView.AGENDA]: 14,
};

/** The moment that a view shows after one step forward (1) or back (-1). */
export function momentAfterStep(view: CalendarView, moment: Date, step: 1 | -1): Date {
  if (view === CalendarView.MONTH) return sameDayOfMonth(moment, step);
  return sameTimeOn(moment, step * (DAYS_OF_VIEW[view] ?? 0));
}

/** A month that lacks the day gives its last one. */
export function sameDayOfMonth(moment: Date, distance: number): Date {
  const [year, month] = [moment.getFullYear(), moment.getMonth() + distance];
  const lastDay = new Date(year, month + 1, 0).getDate();
  const moved = new Date(moment);
  moved.setFullYear(year, month, Math.min(moment.getDate(), lastDay));
  return moved;
}
