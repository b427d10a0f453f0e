const EARLIEST = Date.UTC(1980) / 1000;
const ONE_DAY = 86_400;

/** Day, month, year and time; the zone follows. */
const DATE =
  /(\d{1,2})[\s-]{1,9}([a-z]{3})[a-z]{0,9}[\s-]{1,9}(\d{2,4})[\s,]{1,9}(\d{1,2}:\d\d(?::\d\d)?)/i;
const ZONE = /^\s{0,9}([+-]\d\d:?\d\d|[a-z]{1,5}\b)/i;

/**
 * The moment a message was sent, in Unix seconds. A date that cannot be true would keep the message
 * on top of the list for years, or at its end: then the time of its arrival holds.
 */
export function messageDate(field: string, arrival: number): number {
  const date = secondsOf(field);
  return date >= EARLIEST && date <= arrival + ONE_DAY ? date : arrival;
}

function secondsOf(field: string): number {
  const match = DATE.exec(field);
  if (!match) return NaN;
  const [whole, day, month, year, time] = match;
  const zone = ZONE.exec(field.slice(match.index + whole.length))?.[1];
  const date = `${day} ${month} ${year} ${time}`;
  const inZone = zone ? Date.parse(`${date} ${zone}`) : NaN;
  // A missing zone, or one known only where it applies, must not mean that of this computer.
  return (Number.isNaN(inZone) ? Date.parse(`${date} +0000`) : inZone) / 1000;
}
