/**
 * The date library with the plug-ins and the language that all dates of a window share. Take `dayjs`
 * from here, never from its package: it would know only English, and not the long formats.
 */
import dayjs from 'dayjs';
import advancedFormat from 'dayjs/plugin/advancedFormat';
import localeData from 'dayjs/plugin/localeData';
import localizedFormat from 'dayjs/plugin/localizedFormat';
import timezone from 'dayjs/plugin/timezone';
import utc from 'dayjs/plugin/utc';
import { systemLanguage } from '../platform/system-language';
import { dateLanguage } from './date-language';

// In this order: the later ones see a call first, and only `utc` marks a time without a pattern "Z".
dayjs.extend(localizedFormat);
dayjs.extend(localeData);
dayjs.extend(advancedFormat);
dayjs.extend(utc);
dayjs.extend(timezone);

/** The library's own language is the English of the United States. */
export const isLibraryLanguage = /^en(-US)?$/i.test(systemLanguage);
if (!isLibraryLanguage) dayjs.locale(dateLanguage(systemLanguage));

export { dayjs };
export type { Dayjs } from 'dayjs';
