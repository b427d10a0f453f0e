import { concernsOthers, newerThan } from '../../app/src/icalendar/guest-news';
import {
  type ContentComponent,
  type ContentLine,
  parameterValues,
  readComponents,
  withParameter,
  writeComponent,
} from '../../app/src/utils/content-lines';
import type { ObjectChange } from './object-changes';
import { isSameMeeting } from './same-meeting';

/** How calendar servers that write to guests themselves are kept in step with our own letters (RFC 6638). */

type Change = Pick<ObjectChange, 'isQuiet' | 'tellsGuests'>;

/** Nobody shall hear of the change. Each kind of server knows one of them. */
export const headersFor = ({ isQuiet, tellsGuests }: Change): Readonly<Record<string, string>> =>
  isQuiet || tellsGuests === false ? { 'Schedule-Reply': 'F', 'Scheduling-Enabled': 'F' } : {};

/**
 * SOGo tells guests of whatever changes, and notes that nowhere. It is only still about a text by which the organizer's
 * own program does so.
 */
export const writesBesideUs = ({ tellsGuests }: Change, url: string) =>
  tellsGuests !== undefined && url.includes('/SOGo/');

/** @param isSilent must not last: a telephone that moves the meeting later relies on the server */
export const asSilent = (ics: string, isSilent: boolean) =>
  withLines(ics, line =>
    line.name === 'ORGANIZER'
      ? withParameter(line, 'SCHEDULE-AGENT', isSilent ? 'CLIENT' : null)
      : line,
  );

/**
 * Servers built on sabre/dav keep another place or title to themselves, and note that guests were told. Asked for it,
 * they write, and take the mark off the first event. Others would keep it, and write at each change from then on.
 */
export function asNews(
  ics: string,
  there: string | null,
  change: ObjectChange,
  url: string,
): string {
  if (!/\/(remote|dav)\.php\//.test(url)) return ics;
  const isOwnNews = change.tellsGuests && !(there && isSameMeeting(there, ics));
  if (!isOwnNews && !isColleaguesNews(ics, there, change)) return ics;
  return withLines(ics, (line, event, events) =>
    event === events[0] && line.name === 'ATTENDEE' && parameterValues(line, 'SCHEDULE-STATUS')[0]
      ? withParameter(line, 'SCHEDULE-FORCE-SEND', 'REQUEST')
      : line,
  );
}

/** Their programs pass over a text whose number is not higher than that of the last one, or of a cancellation. */
export const asColleagues = (ics: string, there: string | null, change: ObjectChange) =>
  isColleaguesNews(ics, there, change) ? newerThan(ics, there ?? ics) : ics;

/** Of a meeting in a colleague's calendar, the server tells the guests in the colleague's name. */
function isColleaguesNews(
  ics: string,
  there: string | null,
  { collection, isRestored }: ObjectChange,
): boolean {
  if (!collection.isOthers || !/^BEGIN:VEVENT/im.test(ics)) return false;
  if (!there) return !!isRestored && /^ATTENDEE/im.test(ics);
  try {
    return concernsOthers(there, ics);
  } catch {
    // What nobody can read has to get there all the same.
    return false;
  }
}

/** What a guest's answer says to the organizer. All else in their copy may be their own words. */
const IN_ANSWER = [
  ...['UID', 'RECURRENCE-ID', 'SEQUENCE', 'DTSTAMP', 'DTSTART', 'DTEND', 'DURATION', 'RRULE'],
  ...['SUMMARY', 'ORGANIZER', 'ATTENDEE'],
];

/**
 * What was between a program and its calendar's server is nothing for others, nor are the writer's reminders and the
 * way from their home.
 */
export function asLetter(ics: string): string {
  const isAnswer = /^METHOD:REPLY\s*$/im.test(ics);
  const isMeant = ({ name }: ContentLine) =>
    isAnswer ? IN_ANSWER.includes(name) : !name.startsWith('X-APPLE-TRAVEL');
  return withEvents(ics, event => ({
    ...event,
    lines: event.lines.filter(isMeant).map(withoutServersNotes),
    components: event.components.filter(({ name }) => name !== 'VALARM'),
  }));
}

const withoutServersNotes = (line: ContentLine) =>
  ['ORGANIZER', 'ATTENDEE'].includes(line.name)
    ? ['SCHEDULE-AGENT', 'SCHEDULE-STATUS', 'SCHEDULE-FORCE-SEND'].reduce(
        (each, name) => withParameter(each, name, null),
        line,
      )
    : line;

const withLines = (
  ics: string,
  change: (
    line: ContentLine,
    event: ContentComponent,
    events: readonly ContentComponent[],
  ) => ContentLine,
) =>
  withEvents(ics, (event, events) => ({
    ...event,
    lines: event.lines.map(line => change(line, event, events)),
  }));

function withEvents(
  ics: string,
  change: (event: ContentComponent, events: readonly ContentComponent[]) => ContentComponent,
): string {
  const [calendar] = readComponents(ics);
  if (!calendar) return ics;
  const events = calendar.components.filter(({ name }) => name === 'VEVENT');
  const components = calendar.components.map(each =>
    events.includes(each) ? change(each, events) : each,
  );
  return writeComponent({ ...calendar, components });
}
