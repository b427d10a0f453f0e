import { Calendar } from '../flux/models/calendar';
import { Event } from '../flux/models/event';
import { hub } from '../global/hub';
import { areColleagues } from './colleagues-meetings';
import type { Invitation } from './invitation';
import { occurrencesForEvents } from './occurrences';
import { copiesThatCount } from './organizers-copies';

/** More than this many nobody counts. */
const MOST_ROWS = 25;
const counts = new Map<string, Promise<number>>();

/** How many events of all calendars overlap the invited one. Kept for the life of the window. */
export function countConflicts({ event, date }: Invitation): Promise<number> {
  const { start, end } = date;
  const key = `${event.uid}|${start}|${end}`;
  let count = counts.get(key);
  if (!count) {
    count = overlapping(event.uid, start, end);
    counts.set(key, count);
    count.catch(() => counts.delete(key));
  }
  return count;
}

async function overlapping(uid: string, start: number, end: number): Promise<number> {
  const { recurrenceStart, recurrenceEnd, icsuid } = Event.attributes;
  const { DatabaseStore } = hub();
  const rows = await DatabaseStore.findAll(Event, [
    ...[recurrenceStart.lessThan(end), recurrenceEnd.greaterThan(start), icsuid.not(uid)],
  ]).limit(MOST_ROWS * 20);
  const calendars = await DatabaseStore.findAll<Calendar>(Calendar);
  // What a colleague has to do keeps nobody else from coming.
  const isColleagues = areColleagues(calendars);
  const own = rows.filter(row => !isColleagues(row));
  const window = { startUnix: start, endUnix: end };
  // The span of a series without an end touches everything; its dates do not.
  const busy = occurrencesForEvents(await copiesThatCount(own, calendars, []), window).filter(
    occurrence =>
      !occurrence.isCancelled &&
      !occurrence.isDeclined &&
      !occurrence.isFree &&
      occurrence.start < end &&
      occurrence.end > start,
  );
  return Math.min(MOST_ROWS, busy.length);
}
