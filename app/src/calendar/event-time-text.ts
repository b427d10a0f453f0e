import { DAY } from '../icalendar/clock';
import type { EventDate } from '../icalendar/event-dates';
import { dayjs, isLibraryLanguage } from '../dates/date-library';
import { DATE_FORMAT_SHORT, format, getTimeFormat } from '../dates/date-formats';
import { localized } from '../intl';
import { systemLanguage } from '../platform/system-language';
import { midnightAfter } from './whole-days';

export interface EventTimeText {
  readonly day: string;
  readonly time: string;
}

type Times = Pick<EventDate, 'start' | 'end' | 'isAllDay'>;

/** When an event takes place, on the clocks of this computer. Whole days end with their last one. */
export function eventTimeText({ start, end, isAllDay }: Times): EventTimeText {
  const first = dayjs(start * 1000);
  // The midnight after the last day belongs to no day of the event.
  const last = dayjs((isAllDay ? end - 1 : end) * 1000);
  const isOneDay = isAllDay ? first.isSame(last, 'day') : end - start < DAY;
  const day = isOneDay ? longDay(first) : `${longDay(first)} - ${shortDay(last)}`;
  if (isAllDay) return { day, time: localized('All Day') };
  const beginning = first.format(getTimeFormat({ timeZone: !isOneDay }));
  if (!isOneDay) return { day, time: beginning };
  const clock = first.format(getTimeFormat());
  return { day, time: `${clock} - ${last.format(getTimeFormat({ timeZone: true }))}` };
}

/** For a row below the name of a day, which need not be the day of both times: they are on two lines then. */
export function timeTextInAgenda({ start, end, isAllDay }: Times): string {
  if (isAllDay) return localized('All day');
  const write = (pattern: string) => [start, end].map(time => format(dayjs(time * 1000), pattern));
  const isOneDay = end <= midnightAfter(start);
  return isOneDay ? write('LT').join(' – ') : write(DATE_FORMAT_SHORT).join(' –\n');
}

function longDay(date: dayjs.Dayjs): string {
  return isLibraryLanguage ? date.format('dddd, MMMM Do') : inOwnWords(date, { weekday: 'long' });
}

const shortDay = (date: dayjs.Dayjs) =>
  isLibraryLanguage ? date.format('MMMM Do') : inOwnWords(date, {});

const inOwnWords = (date: dayjs.Dayjs, more: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat(systemLanguage, { month: 'long', day: 'numeric', ...more }).format(
    date.toDate(),
  );
