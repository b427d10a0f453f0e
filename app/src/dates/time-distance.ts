import { getCurrentLocale } from '../intl';
import { systemLanguage } from '../platform/system-language';

const MINUTE_MS = 60_000;

/** In minutes, the longest first. */
const UNITS = [
  ['year', 525_600],
  ['month', 43_200],
  ['day', 1440],
  ['hour', 60],
  ['minute', 1],
] as const;

/** How far away a moment is, such as "2 hours", for use within a sentence. */
export function distanceInWords(date: Date): string {
  const { count, unit } = distanceTo(date);
  const style = { style: 'unit', unit, unitDisplay: 'long' } as const;
  return new Intl.NumberFormat(language(), style).format(Math.abs(count));
}

/** Says also in which direction: "in 2 hours", or "2 hours ago". */
export function relativeTimeString(date: Date): string {
  const { count, unit } = distanceTo(date);
  return new Intl.RelativeTimeFormat(language()).format(count, unit);
}

function distanceTo(date: Date) {
  const distance = date.getTime() - Date.now();
  const minutes = Math.max(1, Math.round(Math.abs(distance) / MINUTE_MS));
  const [unit, size] = UNITS.find(([, size]) => minutes >= size)!;
  return { unit, count: Math.sign(distance) * Math.round(minutes / size) };
}

/** Of the texts around it, which need not be the system's. */
const language = () => getCurrentLocale() ?? systemLanguage;
