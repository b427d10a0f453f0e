import { hostOfWindow } from './current-platform';

/**
 * The language of the person's desktop: for dates, numbers and the order of names. The interface may
 * have another one, and Chromium itself often speaks English only.
 */
export const systemLanguage: string = inOurCalendar(
  hostOfWindow()?.boot.systemLocale || globalThis.navigator?.language || 'en-US',
);

/**
 * Some languages also have a calendar and digits of their own. The calendar's days, the groups of mail and
 * all counts are in ours: another one beside them would name the wrong day.
 */
function inOurCalendar(language: string): string {
  const { calendar, numberingSystem } = new Intl.DateTimeFormat(language).resolvedOptions();
  if (calendar === 'gregory' && numberingSystem === 'latn') return language;
  return new Intl.Locale(language, { calendar: 'gregory', numberingSystem: 'latn' }).toString();
}
