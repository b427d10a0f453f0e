import ICAL from 'ical.js';

/** What all programs say of the day in the year when the clocks change. */
const PARTS = ['BYMONTH', 'BYDAY', 'BYMONTHDAY'];
/** Some also say at what time. */
const TIMES = ['BYHOUR', 'BYMINUTE', 'BYSECOND'];
const MOST_CHANGES = 1000;

/**
 * Tells the zones of a file whose clocks change now and then. The parser looks for all changes since the
 * first one, and would never come back from a zone that any invitation can bring: with a change each
 * second.
 */
export function calmZones(calendar: ICAL.Component): (tzid: string) => boolean {
  let restless: Set<unknown> | undefined;
  return tzid => {
    restless ??= new Set(
      calendar
        .getAllSubcomponents('vtimezone')
        .filter(zone => !zone.getAllSubcomponents().every(isCalm))
        .map(zone => zone.getFirstPropertyValue('tzid')),
    );
    return !restless.has(tzid);
  };
}

function isCalm(clocks: ICAL.Component): boolean {
  if (clocks.getAllProperties('rdate').length > MOST_CHANGES) return false;
  const rule = clocks.getFirstPropertyValue('rrule');
  if (!(rule instanceof ICAL.Recur)) return true;
  const parts = rule.parts as Readonly<Record<string, readonly unknown[]>>;
  const names = Object.keys(parts).filter(name => !TIMES.includes(name));
  const isAtOneTime = TIMES.every(name => (parts[name] ?? []).length <= 1);
  const isOncePerYear = names.length === 0 || parts.BYMONTH?.length === 1;
  const isSimple = isAtOneTime && names.every(name => PARTS.includes(name));
  return rule.freq === 'YEARLY' && isOncePerYear && isSimple;
}
