/*
 * Finds events by text and words the time of each for a list of suggestions. The search looks at a
 * span around now and widens it until enough turns up. Each round asks the database for matching
 * events, sifts their copies, expands them into occurrences and keeps those that start nearest to
 * now. Times are unix seconds throughout.
 */
import {
  Calendar,
  copiesThatCount,
  DatabaseStore,
  DateUtils,
  Event,
  occurrencesForEvents,
  type EventOccurrence,
} from 'quenby-exports';
import { getDisabledCalendars } from './core/disabled-calendars';
import { dateOf, unixOf } from './core/grid-days';

const MOST_SUGGESTIONS = 10;
/** On either side. Only who finds little nearby is looking for something long ago. */
const YEARS_AROUND_NOW = [2, 5, 15, 50];
/** What takes place often is often an event of its own each time. */
const MOST_EVENTS = 300;

/** The dates nearest to now of events in which the text occurs. */
export async function searchEvents(text: string): Promise<EventOccurrence[]> {
  let found: EventOccurrence[] = [];
  // Each span contains the one before, so a round replaces what was found instead of adding to it.
  // After the widest, fewer than ten are returned as they are.
  for (const years of YEARS_AROUND_NOW) {
    found = await searchWithin(text, years);
    if (found.length >= MOST_SUGGESTIONS) break;
  }
  return found;
}

async function searchWithin(text: string, years: number): Promise<EventOccurrence[]> {
  const hidden = getDisabledCalendars();
  const window = { startUnix: yearsFromNow(-years), endUnix: yearsFromNow(years) };
  const { calendarId, recurrenceStart, recurrenceEnd } = Event.attributes;
  // An event matches when its recurrences overlap the window: they end after it begins and begin
  // before it ends. Those that end last come first, so they are the ones kept when the limit cuts.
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
  const rows = await copiesThatCount(await query, await DatabaseStore.findAll(Calendar), hidden);
  const now = unixOf(new Date());
  // Past and future count alike: what began three days ago comes before what begins in four.
  const distance = ({ start }: EventOccurrence) => Math.abs(start - now);
  return occurrencesForEvents(rows, window)
    .sort((one, other) => distance(one) - distance(other))
    .slice(0, MOST_SUGGESTIONS);
}

function yearsFromNow(years: number): number {
  const date = new Date();
  // February 29 becomes March 1 where the target year has no such day.
  date.setFullYear(date.getFullYear() + years);
  return unixOf(date);
}

/** Whole days are told up to their last one, and the year where it is another. */
export function timeOfSuggestion({ start, end, isAllDay }: EventOccurrence): string {
  // A whole-day event ends at the midnight after it. One second less falls on its last day, so May
  // 6 to May 7, 0:00, is a single day.
  const [first, last] = [dateOf(start), dateOf(isAllDay ? end - 1 : end)];
  const write = (date: Date, pattern: string) => DateUtils.format(date, pattern)!.trim();
  const { DATE_FORMAT_SHORT, DATE_FORMAT_SHORT_DAY, DATE_FORMAT_SHORT_DATE } = DateUtils;
  const isThisYear = last.getFullYear() === new Date().getFullYear();
  const isOneDay = first.toDateString() === last.toDateString();
  if (isAllDay) {
    if (isOneDay) return write(first, DateUtils.DATE_FORMAT_llll_NO_TIME);
    return `${write(first, DATE_FORMAT_SHORT_DAY)} - ${write(last, DATE_FORMAT_SHORT_DATE)}`;
  }
  if (!isOneDay) {
    // Only the second half can name a year, as in "May 6, 10:00 PM - Tue, May 7, 2024 1:00 AM".
    const ofLast = isThisYear ? DATE_FORMAT_SHORT : DateUtils.DATE_FORMAT_LONG;
    return `${write(first, DATE_FORMAT_SHORT)} - ${write(last, ofLast)}`;
  }
  const { DATE_FORMAT_SHORT_WEEKDAY, DATE_FORMAT_llll_NO_TIME } = DateUtils;
  const day = write(first, isThisYear ? DATE_FORMAT_SHORT_WEEKDAY : DATE_FORMAT_llll_NO_TIME);
  return `${day} · ${write(first, 'LT')} - ${write(last, 'LT')}`;
}
