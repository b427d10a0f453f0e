import { parseCalendar } from '../../app/src/icalendar/calendar-text';
import { withSameVersion } from '../../app/src/icalendar/edited-text';
import {
  datesInWindow,
  eventsOf,
  excludedDates,
  isException,
  ownDate,
} from '../../app/src/icalendar/event-dates';
import { createRecurrenceException } from '../../app/src/icalendar/series-text';
import {
  type ContentComponent,
  readComponents,
  writeComponent,
} from '../../app/src/utils/content-lines';
import { answered, answerIn, isLater, isSeries, sequenceOf } from './invitations';
import { singleDates } from './single-dates';

/** What nobody but the person writes into their copy of a meeting, beside its alarms. */
const OWN_LINES = ['CATEGORIES', 'COMMENT'];

/**
 * An updated invitation as it takes the place of the person's copy of the meeting: with their reminders and
 * categories, and with what they have said to single dates that it does not name.
 *
 * @param invitation with the person's answer in it
 * @param own the addresses under which they are invited
 */
export function withOwnParts(invitation: string, stored: string, own: readonly string[]): string {
  const [calendar, former] = [invitation, stored].map(ics => readComponents(ics)[0]);
  if (!calendar || !former) return invitation;
  const [named, known] = [singleDates(calendar, invitation), singleDates(former, stored)];
  const formerSeries = former.components.find(isSeries);
  const isSameRhythm = rhythmOf(invitation) === rhythmOf(stored);
  const formerEvent = seriesOf(stored);
  const deleted = isSameRhythm && formerEvent ? excludedDates(formerEvent) : [];
  const components = calendar.components.flatMap(each => {
    if (each.name !== 'VEVENT') return [each];
    const date = [...named].find(([, { text }]) => text === each)?.[0];
    // With the person's answer to it, the organizer has given that date a text of its own.
    if (date !== undefined && deleted.includes(date) && answerIn(each, own) === 'DECLINED')
      return [];
    const alone = date === undefined ? undefined : known.get(date)?.text;
    if (alone && sequenceOf(alone) > sequenceOf(each)) return [alone];
    const copy = alone ?? formerSeries;
    return [copy ? withOwnLines(each, copy, isSameRhythm && date === undefined) : each];
  });
  const series = calendar.components.find(isSeries);
  // Who reads the newest mail first has heard of a change to one date before that of the series.
  const kept = [...known]
    .filter(([date]) => !named.has(date))
    .flatMap(([date, { text }]) =>
      isSameRhythm || isLater(text, series)
        ? [text]
        : (answerAlone(invitation, date, text, own) ?? []),
    );
  return writeComponent({ ...calendar, components: [...components, ...kept] });
}

/** @param keepsExclusions of dates that the person has deleted */
function withOwnLines(
  event: ContentComponent,
  copy: ContentComponent,
  keepsExclusions: boolean,
): ContentComponent {
  const isOwn = ({ name }: { readonly name: string }) => OWN_LINES.includes(name);
  const excluded = event.lines.filter(({ name }) => name === 'EXDATE').map(({ value }) => value);
  const isExcludedHere = ({ name, value }: { readonly name: string; readonly value: string }) =>
    keepsExclusions && name === 'EXDATE' && !excluded.includes(value);
  const isAlarm = ({ name }: ContentComponent) => name === 'VALARM';
  return {
    ...event,
    lines: [
      ...event.lines.filter(line => !isOwn(line)),
      ...copy.lines.filter(line => isOwn(line) || isExcludedHere(line)),
    ],
    components: [
      ...event.components.filter(each => !isAlarm(each)),
      ...copy.components.filter(isAlarm),
    ],
  };
}

const seriesOf = (ics: string) => eventsOf(parseCalendar(ics)).find(event => !isException(event));

/** When a series takes place. After a change of that, its former dates are others. */
function rhythmOf(ics: string): string {
  const series = seriesOf(ics);
  return `${series && ownDate(series)?.start} ${series?.getFirstPropertyValue('rrule')}`;
}

/** The new series' text of the date, with what the person had said to it. Null when it has that date no more. */
function answerAlone(
  invitation: string,
  date: number,
  event: ContentComponent,
  own: readonly string[],
): ContentComponent | null {
  const found = datesInWindow(parseCalendar(invitation), { start: date, end: date }).find(
    ({ scheduledStart }) => scheduledStart === date,
  );
  const status = answerIn(event, own);
  if (!found || !status) return null;
  const { start, end, isAllDay } = found;
  const text = withSameVersion(
    invitation,
    ics => createRecurrenceException(ics, date, start, end, isAllDay).masterIcs,
  );
  const [calendar] = readComponents(text);
  const alone = calendar && singleDates(calendar, text).get(date);
  return alone ? answered(alone.text, own, status) : null;
}
