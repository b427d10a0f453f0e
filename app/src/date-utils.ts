/** What the hub offers as `DateUtils`: reads, offers and writes dates. */
import { weekOf } from './dates/date-language';
import { dayjs } from './dates/date-library';
import { systemLanguage } from './platform/system-language';

export * from './dates/date-formats';
export * from './dates/date-presets';
export * from './dates/local-dates';
export * from './dates/time-distance';
export * from './dates/typed-dates';

/** Where the program was started. `localTimeZone` tells where the computer is by now. */
export const timeZone = dayjs.tz.guess();
if (!timeZone) {
  console.error('DateUtils: TimeZone could not be determined. This should not happen!');
}

const { weekend } = weekOf(systemLanguage);

/** Whether people rest on this day in the system's country. */
export const isWeekend = (date: Date): boolean => weekend.includes(date.getDay());
