import ICAL from 'ical.js';
import { asDate, type ClockTime, clockTime, DAY } from './clock';
import { clockAt, nameForRuntime, timeZoneNamed } from './time-zones';

/** Zones as calendar files describe them, for programs that don't know them by name. */

/** Ahead of now, and more than an event is mostly planned. */
const YEARS_FORETOLD = 10;

/** No zone keeps its clocks for a shorter time. */
const STEP = 7 * DAY;

/** The offset at one moment: enough where the clocks never change. */
export function createVTIMEZONEString(tzid: string, reference: Date): string {
  const instant = reference.getTime() / 1000;
  return zoneText(tzid, [fixedPart(tzid, offsetAt(tzid, instant), instant)]);
}

/**
 * With summer and winter time, since events are moved from one into the other. Where the clocks follow a
 * rule it counts from 1970 on: before a zone's first change, some programs know no offset at all.
 *
 * @param earliest of all dates that go by the zone
 */
export function describedZone(tzid: string, earliest: Date): string {
  const firstYear = earliest.getUTCFullYear() - 1;
  const lastYear = Math.max(firstYear, new Date().getUTCFullYear()) + YEARS_FORETOLD;
  const changes = changesIn(tzid, firstYear, lastYear);
  const [first] = changes;
  if (!first) return createVTIMEZONEString(tzid, earliest);
  const seasons = [changes.filter(isIntoSummer), changes.filter(change => !isIntoSummer(change))];
  const rules = seasons.map(season => ruleOf(season, lastYear - firstYear + 1));
  const isRuled = rules.every(rule => rule !== null);
  return zoneText(
    tzid,
    isRuled
      ? seasons.map(([change], index) => changePart(tzid, change!, rules[index]))
      : [
          fixedPart(tzid, first.before, first.instant - 1),
          ...changes.map(change => changePart(tzid, change)),
        ],
  );
}

const zoneText = (tzid: string, parts: readonly string[]) =>
  ['BEGIN:VTIMEZONE', `TZID:${tzid}`, ...parts, 'END:VTIMEZONE'].join('\r\n');

interface ClockChange {
  readonly instant: number;
  /** Offsets in seconds. */
  readonly before: number;
  readonly after: number;
}

/** The same change each year, such as on the last Sunday in March. */
interface YearlyChange {
  /** What the old clocks show at the first one after 1970 has begun. */
  readonly start: ClockTime;
  readonly rule: string;
}

const isIntoSummer = ({ before, after }: ClockChange) => after > before;

function fixedPart(tzid: string, offset: number, instant: number): string {
  return partText('STANDARD', {
    start: clockTime(1970, 1, 1),
    before: offset,
    after: offset,
    name: abbreviation(tzid, instant),
  });
}

function changePart(tzid: string, change: ClockChange, yearly?: YearlyChange | null): string {
  const { instant, before, after } = change;
  return partText(isIntoSummer(change) ? 'DAYLIGHT' : 'STANDARD', {
    start: yearly?.start ?? instant + before,
    before,
    after,
    rule: yearly?.rule,
    name: abbreviation(tzid, instant),
  });
}

interface ZonePart extends Omit<ClockChange, 'instant'> {
  /** On the old clocks. */
  readonly start: ClockTime;
  readonly rule?: string;
  readonly name: string;
}

function partText(kind: string, { start, before, after, rule, name }: ZonePart): string {
  return [
    `BEGIN:${kind}`,
    `DTSTART:${basicTime(start)}`,
    `TZOFFSETFROM:${offsetText(before)}`,
    `TZOFFSETTO:${offsetText(after)}`,
    ...(rule ? [`RRULE:${rule}`] : []),
    `TZNAME:${name}`,
    `END:${kind}`,
  ].join('\r\n');
}

const offsetAt = (tzid: string, instant: number) =>
  clockAt(instant, timeZoneNamed(tzid) ?? ICAL.Timezone.utcTimezone) - instant;

function changesIn(tzid: string, firstYear: number, lastYear: number): ClockChange[] {
  const changes: ClockChange[] = [];
  const end = clockTime(lastYear + 1, 1, 1);
  for (let time = clockTime(firstYear, 1, 1); time < end; time += STEP) {
    const [before, after] = [offsetAt(tzid, time), offsetAt(tzid, time + STEP)];
    if (before !== after) changes.push({ before, after, instant: momentOf(tzid, time) });
  }
  return changes;
}

/** The first second of the new offset, found by halves. */
function momentOf(tzid: string, time: number): number {
  const before = offsetAt(tzid, time);
  let [low, high] = [time, time + STEP];
  while (high - low > 1) {
    const middle = Math.floor((low + high) / 2);
    if (offsetAt(tzid, middle) === before) low = middle;
    else high = middle;
  }
  return high;
}

/** Null when the changes of these years follow no such rule. */
function ruleOf(season: readonly ClockChange[], years: number): YearlyChange | null {
  const [first] = season;
  if (!first || season.length !== years) return null;
  const places = season.map(placeInYear);
  const isSame = (...names: (keyof (typeof places)[0])[]) =>
    names.every(name => places.every(place => place[name] === places[0]![name]));
  if (!isSame('month', 'weekday', 'time')) return null;
  const { month, weekday, time, fromEnd, fromStart } = places[0]!;
  const count = isSame('fromEnd') ? fromEnd : isSame('fromStart') ? fromStart : null;
  if (count === null) return null;
  const day = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA'][weekday]!;
  const start = dayInMonth({ month, weekday, count }) + time;
  return { start, rule: `FREQ=YEARLY;BYMONTH=${month};BYDAY=${count}${day}` };
}

function placeInYear({ instant, before }: ClockChange) {
  const clock = instant + before;
  const date = asDate(clock);
  const [month, day] = [date.getUTCMonth() + 1, date.getUTCDate()];
  const length = asDate(clockTime(date.getUTCFullYear(), month + 1, 0)).getUTCDate();
  return {
    month,
    weekday: date.getUTCDay(),
    time: clock - Math.floor(clock / DAY) * DAY,
    /** Which of its weekday in the month, from both sides: 1 is the first, -1 the last. */
    fromStart: Math.ceil(day / 7),
    fromEnd: -Math.ceil((length - day + 1) / 7),
  };
}

/** The midnight of such a day in 1970. */
function dayInMonth(place: { month: number; weekday: number; count: number }): ClockTime {
  const { month, weekday, count } = place;
  const isFromStart = count > 0;
  const edge = clockTime(1970, isFromStart ? month : month + 1, isFromStart ? 1 : 0);
  const distance = weekday - asDate(edge).getUTCDay();
  const days = isFromStart
    ? ((distance + 7) % 7) + (count - 1) * 7
    : -((7 - distance) % 7) + (count + 1) * 7;
  return edge + days * DAY;
}

function offsetText(seconds: number): string {
  const minutes = Math.floor(Math.abs(seconds) / 60);
  const digits = (value: number) => String(value).padStart(2, '0');
  return `${seconds < 0 ? '-' : '+'}${digits(Math.floor(minutes / 60))}${digits(minutes % 60)}`;
}

function abbreviation(tzid: string, instant: number): string {
  const timeZone = nameForRuntime(tzid);
  const format = new Intl.DateTimeFormat('en-US', { timeZone, timeZoneName: 'short' });
  const parts = format.formatToParts(asDate(instant));
  return parts.find(({ type }) => type === 'timeZoneName')?.value ?? tzid;
}

export const basicTime = (clock: ClockTime) =>
  asDate(clock).toISOString().slice(0, 19).replace(/[-:]/g, '');
