import {
  DatabaseStore,
  DateUtils,
  Event,
  occurrencesForEvents,
  type EventOccurrence,
} from 'quenby-exports';
import { getDisabledCalendars } from './core/disabled-calendars';
import { dateOf, unixOf } from './core/grid-days';

const MOST_SUGGESTIONS = 10;
const YEARS_AROUND_NOW = 2;
/** What takes place often is often an event of its own each time. */
const MOST_EVENTS = 300;

/** The dates nearest to now of events in which the text occurs. */
export async function searchEvents(text: string): Promise<EventOccurrence[]> {
  const hidden = getDisabledCalendars();
  const window = { startUnix: yearsFromNow(-1), endUnix: yearsFromNow(1) };
  const { calendarId, recurrenceStart, recurrenceEnd } = Event.attributes;
  const query = DatabaseStore.findAll<Event>(Event)
    .distinct()
    .search(text)
    .where([
      recurrenceEnd.greaterThanOrEqualTo(window.startUnix),
      recurrenceStart.lessThanOrEqualTo(window.endUnix),
    ])
    .order(recurrenceEnd.descending())
    .limit(MOST_EVENTS);
  if (hidden.length > 0) query.where(calendarId.notIn([...hidden]));
  const rows = await query;
  const now = unixOf(new Date());
  const distance = ({ start }: EventOccurrence) => Math.abs(start - now);
  return occurrencesForEvents(rows, window)
    .sort((one, other) => distance(one) - distance(other))
    .slice(0, MOST_SUGGESTIONS);
}

function yearsFromNow(sign: 1 | -1): number {
  const date = new Date();
  date.setFullYear(date.getFullYear() + sign * YEARS_AROUND_NOW);
  return unixOf(date);
}

/** Whole days are told up to their last one. */
export function timeOfSuggestion({ start, end, isAllDay }: EventOccurrence): string {
  const [first, last] = [dateOf(start), dateOf(isAllDay ? end - 1 : end)];
  const write = (date: Date, pattern: string) => DateUtils.format(date, pattern)!.trim();
  const { DATE_FORMAT_SHORT, DATE_FORMAT_SHORT_DAY, DATE_FORMAT_SHORT_DATE } = DateUtils;
  const isOneDay = first.toDateString() === last.toDateString();
  if (isAllDay) {
    if (isOneDay) return write(first, DateUtils.DATE_FORMAT_llll_NO_TIME);
    return `${write(first, DATE_FORMAT_SHORT_DAY)} - ${write(last, DATE_FORMAT_SHORT_DATE)}`;
  }
  if (!isOneDay) return `${write(first, DATE_FORMAT_SHORT)} - ${write(last, DATE_FORMAT_SHORT)}`;
  const day = write(first, DateUtils.DATE_FORMAT_SHORT_WEEKDAY);
  return `${day} · ${write(first, 'LT')} - ${write(last, 'LT')}`;
}
