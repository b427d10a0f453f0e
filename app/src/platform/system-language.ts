import { hostOfWindow } from './current-platform';
import { validLanguage } from './valid-language';

/** The language of the person's desktop. Chromium itself often speaks English only. */
export const systemLocale: string = validLanguage(
  hostOfWindow()?.boot.systemLocale || globalThis.navigator?.language || '',
);

/** For dates, numbers and the order of names. The interface may have another one. */
export const systemLanguage: string = inOurCalendar(
  withDates(inCountry(systemLocale, hostOfWindow()?.boot.countryOfDates)),
);

/** Many who live abroad keep their desktop in English, but write the day before the month. */
function inCountry(language: string, region?: string): string {
  if (!region) return language;
  const tag = new Intl.Locale(language, { region }).toString();
  // Of a pair that it doesn't know, the web engine takes the language alone: that would be American English.
  const isAmerican = new Intl.DateTimeFormat(tag).resolvedOptions().locale === 'en';
  return isAmerican ? 'en-GB' : tag;
}

/** Chromium has no Galician dates and would write English ones; its speakers also read Spanish. */
function withDates(language: string): string {
  const isKnown = Intl.DateTimeFormat.supportedLocalesOf(language).length > 0;
  return !isKnown && new Intl.Locale(language).language === 'gl' ? 'es-ES' : language;
}

/**
 * Some languages also have a calendar and digits of their own. The calendar's days, the groups of mail and
 * all counts are in ours: another one beside them would name the wrong day.
 */
function inOurCalendar(language: string): string {
  const { calendar, numberingSystem } = new Intl.DateTimeFormat(language).resolvedOptions();
  if (calendar === 'gregory' && numberingSystem === 'latn') return language;
  return new Intl.Locale(language, { calendar: 'gregory', numberingSystem: 'latn' }).toString();
}

/** Whether people who speak it write "20:32" rather than "8:32 PM". */
export function countsTo24Hours(language: string): boolean {
  const { hourCycle } = new Intl.DateTimeFormat(language, { hour: 'numeric' }).resolvedOptions();
  return hourCycle === 'h23' || hourCycle === 'h24';
}
