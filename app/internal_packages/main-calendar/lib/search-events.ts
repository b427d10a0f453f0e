import {
  DatabaseStore,
  DateUtils,
  Event,
  occurrencesForEvents,
  type Calendar,
  type EventOccurrence,
} from 'quenby-exports';
import { getDisabledCalendars } from './core/disabled-calendars';
import { dateOf, unixOf } from './core/grid-days';

const MOST_SUGGESTIONS = 10;
const YEARS_AROUND_NOW = 2;

/** The dates nearest to now of events in which the text occurs. */
export async function searchEvents(text: string): Promise<EventOccurrence[]> {
  const hidden = getDisabledCalendars();
  const query = DatabaseStore.findAll<Event>(Event).distinct().search(text).limit(MOST_SUGGESTIONS);
  if (hidden.length > 0) query.where(Event.attributes.calendarId.notIn([...hidden]));
  const rows = await query;
  const now = unixOf(new Date());
  const distance = ({ start }: EventOccurrence) => Math.abs(start - now);
  return occurrencesForEvents(rows, { startUnix: yearsFromNow(-1), endUnix: yearsFromNow(1) })
    .sort((one, other) => distance(one) - distance(other))
    .slice(0, MOST_SUGGESTIONS);
}

function yearsFromNow(sign: 1 | -1): number {
  const date = new Date();
  date.setFullYear(date.getFullYear() + sign * YEARS_AROUND_NOW);
  return unixOf(date);
}

const UNKNOWN_CALENDAR_COLOR = '#8e44ad';
const COLORS = [
  ...['#e74c3c', '#e67e22', '#f1c40f', '#27ae60'],
  ...['#3498db', '#9b59b6', '#1abc9c', '#e91e63'],
];

export function colorOfSuggestion(calendar: Pick<Calendar, 'id' | 'name'> | undefined): string {
  if (!calendar) return UNKNOWN_CALENDAR_COLOR;
  let hash = 0;
  for (const unit of (calendar.name || calendar.id).split('')) {
    hash = unit.charCodeAt(0) + ((hash << 5) - hash);
  }
  return COLORS[Math.abs(hash) % COLORS.length]!;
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
