import type { Language } from './people';

const HOUR = 3_600_000;

/** The offset of the clocks in this mailbox's part of the world. Summer is April to October here. */
const offsetHours = (date: Date) => (date.getUTCMonth() >= 3 && date.getUTCMonth() <= 9 ? 2 : 1);

/** What the clock on the wall says, to be read with the UTC methods. */
export const onTheWall = (date: Date) => new Date(date.getTime() + offsetHours(date) * HOUR);

const formats = new Map<string, Intl.DateTimeFormat>();

function format(date: Date, locale: string, options: Intl.DateTimeFormatOptions): string {
  const key = locale + JSON.stringify(options);
  let formatter = formats.get(key);
  if (!formatter) {
    formatter = new Intl.DateTimeFormat(locale, { timeZone: 'UTC', ...options });
    formats.set(key, formatter);
  }
  // Newer runtimes put a narrow space before "AM", which mail programs don't.
  return formatter.format(onTheWall(date)).replaceAll('\u202f', ' ');
}

const shortDay = { weekday: 'short', year: 'numeric', month: 'short', day: 'numeric' } as const;
const longDay = { weekday: 'long', year: 'numeric', month: 'long', day: 'numeric' } as const;
const clock = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;

export const shortDate = (date: Date, language: Language) => format(date, language, shortDay);
export const longDate = (date: Date, language: Language) => format(date, language, longDay);
export const time = (date: Date, language: Language) =>
  language === 'en'
    ? format(date, 'en-US', { hour: 'numeric', minute: '2-digit' })
    : format(date, language, clock);
export const dayAndMonth = (date: Date, language: Language = 'en') =>
  format(date, language, { day: 'numeric', month: 'long' });
export const monthName = (date: Date) => format(date, 'en', { month: 'long' });

const weekdays = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
const months = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ');
const two = (number: number) => String(number).padStart(2, '0');

/** As in the Date line of a message. */
export function headerDate(date: Date): string {
  const wall = onTheWall(date);
  const day = `${weekdays[wall.getUTCDay()]}, ${wall.getUTCDate()} ${months[wall.getUTCMonth()]}`;
  const clock = [wall.getUTCHours(), wall.getUTCMinutes(), wall.getUTCSeconds()].map(two).join(':');
  return `${day} ${wall.getUTCFullYear()} ${clock} +0${offsetHours(date)}00`;
}
