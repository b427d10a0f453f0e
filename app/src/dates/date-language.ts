import type { Dayjs } from 'dayjs';

/**
 * How a language writes dates, in the form that the date library understands. It comes from the web
 * engine, which knows every language that a system can be set to.
 */
export type DateLanguage = ILocale & {
  readonly formats: Record<LongFormat, string>;
  meridiem(hour: number, minute: number, isLowercase: boolean): string;
};

type LongFormat = 'LT' | 'LTS' | 'L' | 'LL' | 'LLL' | 'LLLL' | 'l' | 'll' | 'lll' | 'llll';
type Fields = Intl.DateTimeFormatOptions;

const TIME: Fields = { hour: 'numeric', minute: '2-digit' };
const NUMERIC_DATE: Fields = { year: 'numeric', month: 'numeric', day: 'numeric' };
const SHORT_DATE: Fields = { year: 'numeric', month: 'short', day: 'numeric' };
const LONG_DATE: Fields = { year: 'numeric', month: 'long', day: 'numeric' };

// One-digit parts show whether a language writes leading zeros.
const SAMPLE = new Date(2027, 0, 2, 9, 5, 7);
const ANY_SUNDAY = 3;

export function dateLanguage(language: string): DateLanguage {
  const weekdays = weekdayNames(language, 'long');
  const weekdaysShort = weekdayNames(language, 'short');
  const shortest = weekdaysShort.map(name => name.replace(/\.$/, ''));
  return {
    name: language.toLowerCase(),
    weekStart: weekOf(language).firstDay,
    weekdays,
    weekdaysShort,
    weekdaysMin: shortest.every(name => widthOf(name) <= 3)
      ? shortest
      : weekdayNames(language, 'narrow'),
    months: monthNames(language, 'long'),
    monthsShort: monthNames(language, 'short'),
    meridiem: dayPeriods(language),
    ordinal: day => `${day}`,
    relativeTime: {},
    formats: {
      LT: datePattern(language, TIME),
      LTS: datePattern(language, { ...TIME, second: '2-digit' }),
      L: datePattern(language, { year: 'numeric', month: '2-digit', day: '2-digit' }),
      LL: datePattern(language, LONG_DATE),
      LLL: datePattern(language, { ...LONG_DATE, ...TIME }),
      LLLL: datePattern(language, { weekday: 'long', ...LONG_DATE, ...TIME }),
      l: datePattern(language, NUMERIC_DATE),
      ll: datePattern(language, SHORT_DATE),
      lll: datePattern(language, { ...SHORT_DATE, ...TIME }),
      llll: datePattern(language, { weekday: 'short', ...SHORT_DATE, ...TIME }),
    },
  };
}

/** In letters: Chinese ones take up two of ours. */
const widthOf = (name: string) => name.replace(/\p{Script=Han}/gu, '$&$&').length;

/** The order and the marks with which a language writes these fields. */
export function datePattern(language: string, fields: Fields): string {
  const format = formatter(language, fields);
  const { hour12 } = format.resolvedOptions();
  return format
    .formatToParts(SAMPLE)
    .map(({ type, value }) => {
      switch (type) {
        case 'year':
          return value.length === 2 ? 'YY' : 'YYYY';
        case 'month':
          if (/^\d+$/.test(value)) return value.length === 2 ? 'MM' : 'M';
          return fields.month === 'long' ? 'MMMM' : 'MMM';
        case 'day':
          return value.length === 2 ? 'DD' : 'D';
        case 'weekday':
          return fields.weekday === 'long' ? 'dddd' : 'ddd';
        case 'hour':
          return (hour12 ? 'h' : 'H').repeat(value.length);
        case 'minute':
          return 'mm';
        case 'second':
          return 'ss';
        case 'dayPeriod':
          return 'A';
        default:
          return literal(value);
      }
    })
    .join('');
}

/** Words between the fields must not read as fields themselves. */
function literal(text: string): string {
  const plain = text.replace(/[\u00a0\u202f]/g, ' ');
  return /\p{L}/u.test(plain) ? `[${plain}]` : plain;
}

function weekdayNames(language: string, weekday: 'long' | 'short' | 'narrow'): string[] {
  const { format } = formatter(language, { weekday });
  return Array.from({ length: 7 }, (_, day) => format(new Date(2027, 0, ANY_SUNDAY + day)));
}

/** Many languages inflect the month's name when a day stands beside it. */
function monthNames(language: string, month: 'long' | 'short'): string[] {
  const { format } = formatter(language, { month });
  const withDay = formatter(language, { month, day: 'numeric' });
  const firstDays = Array.from({ length: 12 }, (_, index) => new Date(2027, index, 1));
  const alone = firstDays.map(day => format(day));
  const besideDay = firstDays.map((day, index) => {
    const name = withDay.formatToParts(day).find(part => part.type === 'month')!.value;
    return /^\d+$/.test(name) ? alone[index]! : name;
  });
  const nameIn = (date: Dayjs, pattern: string) => {
    const hasDay = /D/.test(pattern.replace(/\[[^\]]*\]/g, ''));
    return (hasDay ? besideDay : alone)[date.month()];
  };
  // The library also takes a function with both lists; its types do not say so.
  return Object.assign(nameIn, { s: alone, f: besideDay }) as unknown as string[];
}

function dayPeriods(language: string): DateLanguage['meridiem'] {
  const format = formatter(language, { hour: 'numeric', hour12: true });
  return (hour, _minute, isLowercase) => {
    const parts = format.formatToParts(new Date(2027, 0, 2, hour));
    const period =
      parts.find(part => part.type === 'dayPeriod')?.value ?? (hour < 12 ? 'AM' : 'PM');
    return isLowercase ? period.toLowerCase() : period.toUpperCase();
  };
}

interface Week {
  readonly firstDay: number;
  /** Friday and Saturday in some countries. */
  readonly weekend: readonly number[];
}

/** Sunday is 0. */
export function weekOf(language: string): Week {
  // Engines differ in whether this is a member or a function, and the types know neither.
  const locale = new Intl.Locale(language) as Intl.Locale & {
    getWeekInfo?(): Week;
    weekInfo?: Week;
  };
  const week = locale.getWeekInfo?.() ?? locale.weekInfo ?? { firstDay: 1, weekend: [6, 7] };
  return { firstDay: week.firstDay % 7, weekend: week.weekend.map(day => day % 7) };
}

/** Always our calendar and digits, whatever the language's own are: the library knows no others. */
function formatter(language: string, fields: Fields): Intl.DateTimeFormat {
  return new Intl.DateTimeFormat(language, {
    calendar: 'gregory',
    numberingSystem: 'latn',
    ...fields,
  });
}
