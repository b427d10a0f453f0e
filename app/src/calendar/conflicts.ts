import { Calendar } from '../flux/models/calendar';
import { Event } from '../flux/models/event';
import type { DatabaseChangeRecord } from '../flux/stores/database-change-record';
import { hub } from '../global/hub';
import { areColleagues } from './colleagues-meetings';
import type { Invitation } from './invitation';
import { occurrencesForEvents } from './occurrences';
import { copiesThatCount } from './organizers-copies';

/** More than this many nobody counts. */
const MOST_ROWS = 25;
/** A calendar that is read for the first time brings hundreds of changes. */
const PAUSE_MS = 1000;
/** So that a list that scrolls asks once for each invitation. */
const counts = new Map<string, Promise<number>>();
/** Each counts anew some time after a calendar has changed. */
const watchers = new Set<() => void>();
let isListening = false;

/**
 * Tells how many events of all calendars overlap the invited one, and tells it again when a calendar has changed. Says
 * nothing when that cannot be found out. Gives what ends it.
 */
export function watchConflicts(invitation: Invitation, tell: (count: number) => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const count = () =>
    void countConflicts(invitation).then(
      found => watchers.has(countSoon) && tell(found),
      () => undefined,
    );
  const countSoon = () => {
    clearTimeout(timer);
    timer = setTimeout(count, PAUSE_MS);
  };
  watchers.add(countSoon);
  listenToCalendars();
  count();
  return () => {
    clearTimeout(timer);
    watchers.delete(countSoon);
  };
}

/** For the life of the window: what has been counted is wrong also where no invitation shows. */
function listenToCalendars(): void {
  if (isListening) return;
  isListening = true;
  hub().DatabaseStore.listen(({ objectClass }: DatabaseChangeRecord) => {
    if (objectClass !== 'Event' && objectClass !== 'Calendar') return;
    counts.clear();
    for (const countSoon of watchers) countSoon();
  });
}

function countConflicts({ event, date }: Invitation): Promise<number> {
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
