import { Calendar } from '../flux/models/calendar';
import { Event } from '../flux/models/event';
import { hub } from '../global/hub';
import { inOrderOf, ownFirst } from './calendar-order';
import { areColleagues } from './colleagues-meetings';
import { organizingAccount } from './occurrences';

/**
 * The rows as they are to be shown. Of copies that say the same the first one shows, and is what the person changes:
 * their own calendars come first. Of their own meetings, those of colleagues may not have heard yet what has become.
 *
 * Comes at once where no copy is lacking, as nearly always.
 *
 * @param hiddenCalendars their ids
 */
export function copiesThatCount(
  rows: readonly Event[],
  calendars: readonly Calendar[],
  hiddenCalendars: readonly string[],
): readonly Event[] | Promise<readonly Event[]> {
  const isColleagues = areColleagues(calendars);
  const ordered = ownFirst(inOrderOf(hub().AccountStore.accounts(), calendars));
  const places = new Map(ordered.map(({ id }, index) => [id, index]));
  const placeOf = ({ calendarId }: Event) => places.get(calendarId) ?? places.size;
  const arranged = (all: readonly Event[]) => {
    const own = new Set(all.filter(row => !isColleagues(row)).map(({ icsuid }) => icsuid));
    const isOutdated = (row: Event) =>
      isColleagues(row) && own.has(row.icsuid) && organizingAccount(row) !== undefined;
    return all.filter(row => !isOutdated(row)).sort((one, other) => placeOf(one) - placeOf(other));
  };
  const meetings = meetingsWithoutOrganizer(rows, isColleagues);
  if (meetings.length === 0) return arranged(rows);
  return organizersCopies(meetings, isColleagues).then(
    copies =>
      arranged([...rows, ...copies.filter(row => !hiddenCalendars.includes(row.calendarId))]),
    (error: unknown) => {
      // The calendar would show no further change. What is known is right, but for an hour perhaps.
      console.warn('Could not read the organizers’ copies of meetings', error);
      return arranged(rows);
    },
  );
}

type RowTest = (row: Event) => boolean;

/**
 * Meetings to which the person has invited another of their accounts or a colleague, and of which only the guest's copy
 * is among the rows. Once moved, the organizer's lies outside the span of time for which these were read.
 */
function meetingsWithoutOrganizer(
  rows: readonly Event[],
  isColleagues: RowTest,
): readonly string[] {
  // To know the organizer, a text has to be read.
  const hasSeveralAccounts = hub().AccountStore.accounts().length > 1;
  const mayBeGuests = (row: Event) =>
    (hasSeveralAccounts || isColleagues(row)) && /^ATTENDEE/im.test(row.ics);
  const known = new Set(
    rows.filter(row => !isColleagues(row)).map(({ icsuid, accountId }) => `${accountId} ${icsuid}`),
  );
  const isLacking = (row: Event) => {
    const organizer = mayBeGuests(row) ? organizingAccount(row) : undefined;
    return organizer !== undefined && !known.has(`${organizer} ${row.icsuid}`);
  };
  return [...new Set(rows.filter(isLacking).map(({ icsuid }) => icsuid))];
}

async function organizersCopies(
  meetings: readonly string[],
  isColleagues: RowTest,
): Promise<readonly Event[]> {
  const { DatabaseStore } = hub();
  const copies = await DatabaseStore.findAll<Event>(Event, [Event.attributes.icsuid.in(meetings)]);
  return copies.filter(row => organizingAccount(row) === row.accountId && !isColleagues(row));
}

/**
 * The copies of the person's own meeting in their other accounts, which they have invited to it. Nobody sees these
 * beside the organizer's. Once that is deleted, the meeting would seem to take place all the same.
 */
export async function copiesOfOwnGuests(meeting: Event): Promise<readonly Event[]> {
  const { AccountStore, DatabaseStore } = hub();
  const { accountId, icsuid, recurrenceId } = meeting;
  if (AccountStore.accounts().length < 2 || organizingAccount(meeting) !== accountId) return [];
  const rows = await DatabaseStore.findAll<Event>(Event, [Event.attributes.icsuid.equal(icsuid)]);
  const isColleagues = areColleagues(await DatabaseStore.findAll<Calendar>(Calendar));
  return rows.filter(
    row =>
      row.accountId !== accountId &&
      !isColleagues(row) &&
      organizingAccount(row) === accountId &&
      (!recurrenceId || row.recurrenceId === recurrenceId),
  );
}
