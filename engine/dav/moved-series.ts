import { parseCalendar } from '../../app/src/icalendar/calendar-text';
import { withSameVersion } from '../../app/src/icalendar/edited-text';
import {
  datesInWindow,
  eventsOf,
  excludedDates,
  isException,
  isRepeating,
  ownDate,
} from '../../app/src/icalendar/event-dates';
import { moveSeries } from '../../app/src/icalendar/series-text';

type Versions = readonly [base: string, ours: string, theirs: string];

/**
 * Three versions of a series, of which one side has moved all dates while the other has changed or taken out single
 * ones. These follow: by their former hour they would stand beside the series, and what was taken out would be back.
 */
export function withMovedDates(versions: Versions): Versions {
  const [before, here, there] = versions.map(seriesIn);
  if (!before || !here || !there) return versions;
  const isMoved = ({ start, length }: typeof here) =>
    start !== before.start || length !== before.length;
  const isMovedHere = isMoved(here);
  if (isMovedHere === isMoved(there)) return versions;
  const [base, ours, theirs] = versions;
  const [moved, other] = isMovedHere ? [here, there] : [there, here];
  // A series that has only lost its first dates has all others as before.
  const isShortened =
    moved.start !== before.start && (before.has(moved.start) || other.namedDates.some(moved.has));
  if (isShortened || other.namedDates.length === 0) return versions;
  const move = (ics: string) =>
    withSameVersion(ics, text => moveSeries(text, before.start, moved.times));
  return isMovedHere ? [move(base), ours, move(theirs)] : [move(base), move(ours), theirs];
}

function seriesIn(ics: string) {
  const calendar = parseCalendar(ics);
  const events = eventsOf(calendar);
  const series = events.find(event => !isException(event) && isRepeating(event));
  const times = series && ownDate(series);
  if (!times) return null;
  const changed = events.filter(isException).flatMap(event => ownDate(event) ?? []);
  /** When the series would have those that were changed or taken out. */
  const namedDates = [
    ...changed.map(({ scheduledStart }) => scheduledStart),
    ...excludedDates(series),
  ];
  return {
    times,
    start: times.start,
    length: times.end - times.start,
    namedDates,
    has: (date: number) =>
      namedDates.includes(date) ||
      datesInWindow(calendar, { start: date, end: date }).some(({ start }) => start === date),
  };
}
