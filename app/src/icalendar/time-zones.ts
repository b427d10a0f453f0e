import ICAL from 'ical.js';
import { findIana } from 'windows-iana';
import { asDate, type ClockTime, clockOf, clockTime, DAY } from './clock';

/** A zone whose rules the runtime knows. Those in calendar files are wrong for half of many years. */
class NamedZone extends ICAL.Timezone {
  /** The offset of whole days of UTC; null on days when the clocks change. */
  private readonly daily = new Map<number, number | null>();
  private readonly format: Intl.DateTimeFormat;

  /**
   * @param name as the runtime calls it
   * @param tzid as the calendar's text calls it
   */
  constructor(
    readonly name: string,
    tzid: string,
  ) {
    super({ tzid });
    this.format = new Intl.DateTimeFormat('en-US', {
      timeZone: name,
      ...({ hourCycle: 'h23', era: 'short' } as const),
      ...({ year: 'numeric', month: 'numeric', day: 'numeric' } as const),
      ...({ hour: 'numeric', minute: 'numeric', second: 'numeric' } as const),
    });
  }

  /** Seconds that the zone's clocks are ahead of UTC. */
  override utcOffset(time: ICAL.Time): number {
    const clock = clockOf(time);
    // While the library converts a time into this zone, it hands it over in UTC.
    return time.zone === this ? clock - this.instantOf(clock) : this.offsetAt(clock);
  }

  /**
   * Of an hour that comes twice the first one counts; an hour that is left out is counted by the
   * clocks from before the change.
   */
  instantOf(clock: ClockTime): number {
    const before = this.offsetAt(clock - DAY);
    const after = this.offsetAt(clock + DAY);
    if (before === after || this.offsetAt(clock - before) === before) return clock - before;
    return this.offsetAt(clock - after) === after ? clock - after : clock - before;
  }

  offsetAt(instant: number): number {
    const day = Math.floor(instant / DAY);
    let offset = this.daily.get(day);
    if (offset === undefined) {
      const atStart = this.readOffset(day * DAY);
      offset = atStart === this.readOffset((day + 1) * DAY) ? atStart : null;
      this.daily.set(day, offset);
    }
    return offset ?? this.readOffset(instant);
  }

  private readOffset(instant: number): number {
    const parts = Object.fromEntries(
      this.format.formatToParts(asDate(instant)).map(({ type, value }) => [type, value]),
    );
    const year = parts.era === 'BC' ? 1 - Number(parts.year) : Number(parts.year);
    const [month, day, hour, minute, second] = (
      ['month', 'day', 'hour', 'minute', 'second'] as const
    ).map(name => Number(parts[name]));
    return clockTime(year, month!, day!, hour, minute, second) - instant;
  }
}

const zones = new Map<string, NamedZone | null>();

/** Null for a name that nobody knows; then the zone is what its calendar file says. */
export function timeZoneNamed(tzid: string): ICAL.Timezone | null {
  let zone = zones.get(tzid);
  if (zone === undefined) {
    zone = makeZone(tzid);
    zones.set(tzid, zone);
  }
  return zone;
}

/**
 * Such letters mean other clocks in each part of the world. For the runtime, "BST" is Dhaka and not Britain's summer,
 * and "IST" never Israel. What the file says of them itself is right.
 */
export const isAbbreviation = (tzid: string) =>
  /^[A-Z]+$/.test(tzid) && !['UTC', 'GMT'].includes(tzid);

/** Outlook calls zones as Windows does, which the runtime does not know. */
export function nameForRuntime(tzid: string): string {
  const zone = timeZoneNamed(tzid);
  return zone instanceof NamedZone ? zone.name : tzid;
}

function makeZone(tzid: string): NamedZone | null {
  for (const name of possibleNames(tzid)) {
    try {
      return new NamedZone(name, tzid);
    } catch {
      // Not a name of this runtime.
    }
  }
  return null;
}

/** Some programs put a path of their own before the name, others use those of Windows. */
function possibleNames(tzid: string): string[] {
  const name = tzid.trim().replace(/^"|"$|^tzone:\/\/Microsoft\//gi, '');
  // Offsets such as "+01:00" are names to the runtime too, but a file's own rules may say more.
  if (/^[+-]/.test(name)) return [];
  const placeAtEnd = /(?:^|\/)([A-Za-z_]+\/(?:[A-Za-z_-]+\/)?[A-Za-z_+-]+\d*)$/.exec(name)?.[1];
  return [name, ...findIana(name), ...(placeAtEnd ? [placeAtEnd] : [])];
}

/** What the clocks of a zone show at this moment; those of this computer without one. */
export function clockAt(instant: number, zone: ICAL.Timezone | null): ClockTime {
  if (zone instanceof NamedZone) return instant + zone.offsetAt(instant);
  if (zone === ICAL.Timezone.utcTimezone) return instant;
  if (!zone || zone === ICAL.Timezone.localTimezone) {
    const local = new Date(instant * 1000);
    const [year, month, day] = [local.getFullYear(), local.getMonth() + 1, local.getDate()];
    return clockTime(year, month, day, local.getHours(), local.getMinutes(), local.getSeconds());
  }
  // A file's own rules tell the offset of what a clock shows. A second look is right beside a change.
  const nearer = (clock: ClockTime) => clock + instant - instantOfClock(clock, zone);
  return nearer(nearer(instant));
}

/** Seconds since 1970. Dates and times without a zone count where the computer is. */
export function instantOf(time: ICAL.Time): number {
  return instantOfClock(clockOf(time), time.zone);
}

export function instantOfClock(clock: ClockTime, zone: ICAL.Timezone | null): number {
  if (zone instanceof NamedZone) return zone.instantOf(clock);
  const shown = asDate(clock);
  if (!zone || zone === ICAL.Timezone.localTimezone) {
    const local = new Date(0);
    local.setFullYear(shown.getUTCFullYear(), shown.getUTCMonth(), shown.getUTCDate());
    local.setHours(shown.getUTCHours(), shown.getUTCMinutes(), shown.getUTCSeconds());
    return local.getTime() / 1000;
  }
  if (zone === ICAL.Timezone.utcTimezone) return clock;
  return clock - zone.utcOffset(ICAL.Time.fromJSDate(shown, true));
}
