/** What the calendar can show. The value is stored in the settings, and translated on its button. */
export const CalendarView = {
  DAY: 'Day',
  WEEK: 'Week',
  MONTH: 'Month',
  AGENDA: 'Agenda',
} as const;
export type CalendarView = (typeof CalendarView)[keyof typeof CalendarView];
