import { dayjs, type Dayjs } from './date-library';

/** The moments that snoozing, sending later and reminders offer, counted from a given now. */
const MORNING = 9;
const EVENING = 20;
const SATURDAY = 6;
const NEXT_MONDAY = 8;

export function minutesFromNow(minutes: number, now = dayjs()): Dayjs {
  return now.add(minutes, 'minute');
}

export function hoursFromNow(hours: number, now = dayjs()): Dayjs {
  return now.add(hours, 'hour');
}

export function in1Hour(): Dayjs {
  return minutesFromNow(60);
}

export function in2Hours(): Dayjs {
  return minutesFromNow(120);
}

export function laterToday(now = dayjs()): Dayjs {
  return now.add(3, 'hour').startOf('hour');
}

/** Late in the evening this is midnight. */
export function tonight(now = dayjs()): Dayjs {
  return now.hour() >= EVENING ? now.add(1, 'day').startOf('day') : at(EVENING, now);
}

export function tomorrow(now = dayjs()): Dayjs {
  return at(MORNING, now.add(1, 'day'));
}

export function tomorrowEvening(now = dayjs()): Dayjs {
  return at(EVENING, now.add(1, 'day'));
}

/** On a Saturday it is too late for this weekend: the next one is meant. */
export function thisWeekend(now = dayjs()): Dayjs {
  return at(MORNING, now.day(now.day() === SATURDAY ? SATURDAY + 7 : SATURDAY));
}

export function weeksFromNow(weeks: number, now = dayjs()): Dayjs {
  return now.add(weeks, 'week');
}

/** The coming Monday, whatever day a week begins with. */
export function nextWeek(now = dayjs()): Dayjs {
  return at(MORNING, now.day(now.day() === 0 ? 1 : NEXT_MONDAY));
}

export function monthsFromNow(months: number, now = dayjs()): Dayjs {
  return now.add(months, 'month');
}

export function nextMonth(now = dayjs()): Dayjs {
  return at(MORNING, now.add(1, 'month').date(1));
}

function at(hour: number, day: Dayjs): Dayjs {
  return day.startOf('day').hour(hour);
}
