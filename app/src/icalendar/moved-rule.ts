import ICAL from 'ical.js';
import { asDate, type ClockTime, clockOf, DAY } from './clock';
import { clockValue, dateValue } from './edited-text';
import { clockAt, instantOf, instantOfClock } from './time-zones';

const WEEKDAYS = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA'];

interface FirstDate {
  readonly start: ClockTime;
  readonly zone: ICAL.Timezone | null;
}

/** The rule after its series was moved: "each Monday" becomes "each Tuesday" with it, and ends later. */
export function movedRule(rule: ICAL.Recur, first: FirstDate, shift: number): ICAL.Recur {
  const moved = rule.clone();
  const days = Math.floor((first.start + shift) / DAY) - Math.floor(first.start / DAY);
  if (days !== 0) moveDays(moved, first.start, first.start + shift, days);
  if (rule.until) moved.until = movedEnd(rule.until, first.zone, shift);
  return moved;
}

function moveDays(rule: ICAL.Recur, before: ClockTime, after: ClockTime, days: number): void {
  const parts = rule.parts as Record<string, (string | number)[] | undefined>;
  const [from, to] = [asDate(before), asDate(after)];
  if (parts.BYDAY) {
    const isSingle = parts.BYDAY.length === 1;
    parts.BYDAY = parts.BYDAY.map(named => {
      const weekday = WEEKDAYS.indexOf(String(named).slice(-2));
      const name = WEEKDAYS[(((weekday + days) % 7) + 7) % 7]!;
      const place = Number.parseInt(String(named), 10);
      if (!place) return name;
      // The first Monday moved by a day need not be the first Tuesday.
      return `${isSingle && rule.freq === 'MONTHLY' ? placeOf(to, place < 0) : place}${name}`;
    });
  }
  if (parts.BYMONTHDAY?.length === 1) parts.BYMONTHDAY = [to.getUTCDate()];
  if (parts.BYMONTH?.length === 1 && Number(parts.BYMONTH[0]) === from.getUTCMonth() + 1) {
    parts.BYMONTH = [to.getUTCMonth() + 1];
  }
}

function placeOf(date: Date, fromEnd: boolean): number {
  const day = date.getUTCDate();
  const length = new Date(Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + 1, 0)).getUTCDate();
  return fromEnd ? -Math.ceil((length - day + 1) / 7) : Math.ceil(day / 7);
}

function movedEnd(until: ICAL.Time, zone: ICAL.Timezone | null, shift: number): ICAL.Time {
  if (until.isDate) return dateValue(clockOf(until) + Math.round(shift / DAY) * DAY);
  if (until.zone === ICAL.Timezone.localTimezone)
    return clockValue(clockOf(until) + shift, until.zone);
  const moved = instantOfClock(clockAt(instantOf(until), zone) + shift, zone);
  return clockValue(moved, ICAL.Timezone.utcTimezone);
}
