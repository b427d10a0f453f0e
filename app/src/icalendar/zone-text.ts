import ICAL from 'ical.js';
import { asDate, type ClockTime, clockTime, DAY } from './clock';
import { clockAt, timeZoneNamed } from './time-zones';

/** Zones as calendar files describe them, for programs that don't know them by name. */

/** Years that a rule has to foretell before it is written. */
const YEARS_FORETOLD = 5;

/** The offset at one moment: enough for an event that takes place once. */
export function createVTIMEZONEString(tzid: string, reference: Date): string {
  return [
    'BEGIN:VTIMEZONE',
    `TZID:${tzid}`,
    ...partLines('STANDARD', tzid, reference.getTime() / 1000),
    'END:VTIMEZONE',
  ].join('\r\n');
}

/** With summer and winter time, as an event needs that repeats through both. */
export function describedZone(tzid: string, reference: Date): string {
  const changes = changesIn(tzid, reference.getUTCFullYear());
  if (changes.length !== 2) return createVTIMEZONEString(tzid, reference);
  return [
    'BEGIN:VTIMEZONE',
    `TZID:${tzid}`,
    ...changes.flatMap(change => {
      const isSummer = change.after > change.before;
      return partLines(isSummer ? 'DAYLIGHT' : 'STANDARD', tzid, change.instant, change);
    }),
    'END:VTIMEZONE',
  ].join('\r\n');
}

interface ClockChange {
  readonly instant: number;
  /** Offsets in seconds. */
  readonly before: number;
  readonly after: number;
}

function partLines(name: string, tzid: string, instant: number, change?: ClockChange): string[] {
  const { before, after } = change ?? {
    before: offsetAt(tzid, instant),
    after: offsetAt(tzid, instant),
  };
  const rule = change && ruleOf(tzid, change);
  // The change comes when the old clocks show this.
  const start = change ? basicTime(instant + before) : '19700101T000000';
  return [
    `BEGIN:${name}`,
    `DTSTART:${start}`,
    `TZOFFSETFROM:${offsetText(before)}`,
    `TZOFFSETTO:${offsetText(after)}`,
    ...(rule ? [`RRULE:${rule}`] : []),
    `TZNAME:${abbreviation(tzid, instant)}`,
    `END:${name}`,
  ];
}

const offsetAt = (tzid: string, instant: number) =>
  clockAt(instant, timeZoneNamed(tzid) ?? ICAL.Timezone.utcTimezone) - instant;

function changesIn(tzid: string, year: number): ClockChange[] {
  const changes: ClockChange[] = [];
  const end = clockTime(year + 1, 1, 1);
  for (let day = clockTime(year, 1, 1); day < end; day += DAY) {
    const [before, after] = [offsetAt(tzid, day), offsetAt(tzid, day + DAY)];
    if (before !== after) changes.push({ before, after, instant: momentOf(tzid, day) });
  }
  return changes;
}

/** The first second of the new offset, found by halves. */
function momentOf(tzid: string, day: number): number {
  const before = offsetAt(tzid, day);
  let [low, high] = [day, day + DAY];
  while (high - low > 1) {
    const middle = Math.floor((low + high) / 2);
    if (offsetAt(tzid, middle) === before) low = middle;
    else high = middle;
  }
  return high;
}

/** Such as the last Sunday in March; null when the coming years don't follow any such rule. */
function ruleOf(tzid: string, change: ClockChange): string | null {
  const clock = change.instant + change.before;
  const date = asDate(clock);
  const month = date.getUTCMonth() + 1;
  const weekday = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA'][date.getUTCDay()]!;
  const isUp = change.after > change.before;
  const year = date.getUTCFullYear();
  const following = Array.from({ length: YEARS_FORETOLD }, (_, index) =>
    changesIn(tzid, year + index).find(({ before, after }) => after > before === isUp),
  );
  const places = following.map(each => (each ? placeInMonth(each, month, date.getUTCDay()) : null));
  const isSame = (name: 'first' | 'last') =>
    places.every(place => place?.[name] === places[0]?.[name]);
  if (places.includes(null)) return null;
  const place = isSame('last') ? places[0]!.last : isSame('first') ? places[0]!.first : null;
  return place === null ? null : `FREQ=YEARLY;BYMONTH=${month};BYDAY=${place}${weekday}`;
}

function placeInMonth({ instant, before }: ClockChange, month: number, weekday: number) {
  const date = asDate(instant + before);
  if (date.getUTCMonth() + 1 !== month || date.getUTCDay() !== weekday) return null;
  const day = date.getUTCDate();
  const length = asDate(clockTime(date.getUTCFullYear(), month + 1, 0)).getUTCDate();
  return { first: Math.ceil(day / 7), last: -Math.ceil((length - day + 1) / 7) };
}

function offsetText(seconds: number): string {
  const minutes = Math.floor(Math.abs(seconds) / 60);
  const digits = (value: number) => String(value).padStart(2, '0');
  return `${seconds < 0 ? '-' : '+'}${digits(Math.floor(minutes / 60))}${digits(minutes % 60)}`;
}

function abbreviation(tzid: string, instant: number): string {
  const format = new Intl.DateTimeFormat('en-US', { timeZone: tzid, timeZoneName: 'short' });
  const parts = format.formatToParts(asDate(instant));
  return parts.find(({ type }) => type === 'timeZoneName')?.value ?? tzid;
}

export const basicTime = (clock: ClockTime) =>
  asDate(clock).toISOString().slice(0, 19).replace(/[-:]/g, '');
