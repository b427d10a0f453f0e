import type {} from '../global/app-env';
import { withOwnDirection } from '../intl/own-direction';
import { datePattern } from './date-language';
import { systemLanguage } from '../platform/system-language';
import { dayjs, isLibraryLanguage, type Dayjs } from './date-library';
import { LocalDateFormat } from './local-dates';

/** How dates and times are written: in the system's language and on the user's clock. */

const DAY_IN_MS = 24 * 60 * 60 * 1000;

type Fields = Intl.DateTimeFormatOptions;
const TIME: Fields = { hour: 'numeric', minute: '2-digit' };
const SHORT_DAY: Fields = { month: 'short', day: 'numeric' };
const SHORT_DATE: Fields = { ...SHORT_DAY, year: 'numeric' };
const LONG_DATE: Fields = { month: 'long', day: 'numeric', year: 'numeric' };
const EXACT_TIME: Fields = { ...TIME, second: '2-digit' };

const STYLES = {
  time: TIME,
  weekdayAndTime: { weekday: 'short', ...TIME },
  day: SHORT_DAY,
  date: SHORT_DATE,
  dayAndTime: { ...SHORT_DAY, ...TIME },
  exact: { ...LONG_DATE, ...EXACT_TIME },
  exactWithWeekday: { weekday: 'long', ...LONG_DATE, ...EXACT_TIME },
} satisfies Record<string, Fields>;

/** As short as it can be and still clear: the time of today's mail, the day of older mail. */
export function shortTimeString(date: Date): string {
  const now = new Date();
  const daysAgo = (now.getTime() - date.getTime()) / DAY_IN_MS;
  if (date.toDateString() === now.toDateString()) return written(date, 'time');
  if (daysAgo < 5) return weekdayAndTime(date);
  if (daysAgo < 365) return written(date, 'day');
  return written(date, 'date');
}

/** Beside a weekday, the formats of many languages have a nought that no other time has: "Sa., 09:05" in German. */
function weekdayAndTime(date: Date): string {
  const text = written(date, 'weekdayAndTime');
  const hasNought = /^0\d/.test(written(date, 'time'));
  return hasNought ? text : text.replace(/(?<!\d)0(?=\d[:.]\d)/, '');
}

export function listTimeString(date: Date): string {
  const isThisYear = date.getFullYear() === new Date().getFullYear();
  return written(date, isThisYear ? 'dayAndTime' : 'date');
}

export function mediumTimeString(date: Date): string {
  return written(date, 'exact');
}

export function fullTimeString(date: Date): string {
  return written(date, 'exactWithWeekday');
}

/** As Hebrew has it beside its own letters, where it would be drawn as "PM 8:43". */
const LATIN_TIME_IN_HEBREW = /(?<=\p{Script=Hebrew}.*)\d[\d:]*\s[AP]M/u;

const formatters = new Map<string, LocalDateFormat>();

function written(date: Date, style: keyof typeof STYLES): string {
  const hourCycle = uses24HourClock() ? 'h23' : 'h12';
  const key = `${style} ${hourCycle}`;
  let formatter = formatters.get(key);
  if (!formatter) {
    formatter = new LocalDateFormat({ ...STYLES[style], hourCycle });
    formatters.set(key, formatter);
  }
  return formatter.format(date).replace(LATIN_TIME_IN_HEBREW, withOwnDirection);
}

/** Otherwise times are written as the language does, or with the halves of the day. */
export function uses24HourClock(): boolean {
  return Boolean(AppEnv.config.get('core.workspace.use24HourClock'));
}

/** In a pattern. Some languages have the half of the day before the hour. */
const TIME_WITH_HALF = /A ?hh?:mm|hh?:mm ?[Aa]/;

/**
 * The date in a pattern of the date library, without one as ISO 8601 text; null for no date. A time of
 * day is written for the clock that the person has chosen, whatever the pattern says.
 *
 * @param language instead of the system's, for what other people read
 */
export function format(
  date: Dayjs | Date | null | undefined,
  pattern?: string,
  language?: 'en',
): string | null {
  if (!date) return null;
  const written = dayjs(date);
  if (language) return written.locale(language).format(pattern);
  return written.format(pattern && onChosenClock(pattern));
}

function onChosenClock(pattern: string): string {
  const hasTime = pattern === 'LT' || TIME_WITH_HALF.test(pattern);
  if (!hasTime || !uses24HourClock()) return pattern;
  const written = pattern === 'LT' ? dayjs.localeData().longDateFormat('LT') : pattern;
  return written.replace(TIME_WITH_HALF, 'HH:mm');
}

export function utc(date: Dayjs | Date | null | undefined): Dayjs | null {
  return date ? dayjs(date).utc() : null;
}

export interface TimeFormatOptions {
  readonly seconds?: boolean;
  readonly upperCase?: boolean;
  /** Adds the zone's abbreviation. */
  readonly timeZone?: boolean;
}

/** The date library's pattern for a time of day. */
export function getTimeFormat(options: TimeFormatOptions = {}): string {
  const is24Hour = uses24HourClock();
  const time = is24Hour ? 'HH:mm' : 'h:mm';
  const seconds = options.seconds ? ':ss' : '';
  const dayPeriod = options.upperCase ? ' A' : ' a';
  return `${time}${seconds}${is24Hour ? '' : dayPeriod}${options.timeZone ? ' z' : ''}`;
}

export interface DatePatterns {
  readonly DATE_FORMAT_LONG: string;
  readonly DATE_FORMAT_LONG_NO_YEAR: string;
  readonly DATE_FORMAT_SHORT: string;
  readonly DATE_FORMAT_SHORT_DAY: string;
  readonly DATE_FORMAT_SHORT_WEEKDAY: string;
  readonly DATE_FORMAT_SHORT_DATE: string;
  readonly DATE_FORMAT_llll_NO_TIME: string;
  readonly DATE_FORMAT_LLLL_NO_TIME: string;
  /** For both ends of a span of days. */
  readonly DATE_FORMAT_MONTH_DAY: string;
  readonly DATE_FORMAT_MONTH_DAY_YEAR: string;
}

const ENGLISH_PATTERNS: DatePatterns = {
  DATE_FORMAT_LONG: 'ddd, MMM D, YYYY h:mm A',
  DATE_FORMAT_LONG_NO_YEAR: 'ddd, MMM D, h:mm A',
  DATE_FORMAT_SHORT: 'MMM D, h:mm A',
  DATE_FORMAT_SHORT_DAY: 'MMM D',
  DATE_FORMAT_SHORT_WEEKDAY: 'ddd, MMM D',
  DATE_FORMAT_SHORT_DATE: 'MMM D, YYYY',
  DATE_FORMAT_llll_NO_TIME: 'ddd, MMM D, YYYY ',
  DATE_FORMAT_LLLL_NO_TIME: 'dddd, MMMM D, YYYY ',
  DATE_FORMAT_MONTH_DAY: 'MMMM D',
  DATE_FORMAT_MONTH_DAY_YEAR: 'MMMM D YYYY',
};

/**
 * Asks for exactly the fields that are to show. Cutting the year or the time out of a longer pattern
 * would leave the words beside them: "2 de jan. de, 09:00".
 */
export function datePatternsOf(language: string): DatePatterns {
  const weekday = 'short';
  return {
    DATE_FORMAT_LONG: datePattern(language, { weekday, ...SHORT_DATE, ...TIME }),
    DATE_FORMAT_LONG_NO_YEAR: datePattern(language, { weekday, ...SHORT_DAY, ...TIME }),
    DATE_FORMAT_SHORT: datePattern(language, { ...SHORT_DAY, ...TIME }),
    DATE_FORMAT_SHORT_DAY: datePattern(language, SHORT_DAY),
    DATE_FORMAT_SHORT_WEEKDAY: datePattern(language, { weekday, ...SHORT_DAY }),
    DATE_FORMAT_SHORT_DATE: datePattern(language, SHORT_DATE),
    DATE_FORMAT_llll_NO_TIME: datePattern(language, { weekday, ...SHORT_DATE }),
    DATE_FORMAT_LLLL_NO_TIME: datePattern(language, { weekday: 'long', ...LONG_DATE }),
    DATE_FORMAT_MONTH_DAY: datePattern(language, { month: 'long', day: 'numeric' }),
    DATE_FORMAT_MONTH_DAY_YEAR: datePattern(language, LONG_DATE),
  };
}

export const {
  DATE_FORMAT_LONG,
  DATE_FORMAT_LONG_NO_YEAR,
  DATE_FORMAT_SHORT,
  DATE_FORMAT_SHORT_DAY,
  DATE_FORMAT_SHORT_WEEKDAY,
  DATE_FORMAT_SHORT_DATE,
  DATE_FORMAT_llll_NO_TIME,
  DATE_FORMAT_LLLL_NO_TIME,
  DATE_FORMAT_MONTH_DAY,
  DATE_FORMAT_MONTH_DAY_YEAR,
} = isLibraryLanguage ? ENGLISH_PATTERNS : datePatternsOf(systemLanguage);
