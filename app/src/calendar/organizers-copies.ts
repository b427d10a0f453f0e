import { Event } from '../flux/models/event';
import { hub } from '../global/hub';
import { organizingAccount } from './occurrences';

/**
 * Meetings to which the person has invited another of their accounts, and of which only the guest's copy is among the
 * rows. Once moved, the organizer's lies outside the span of time for which these were read.
 */
function meetingsWithoutOrganizer(rows: readonly Event[]): readonly string[] {
  // To know the organizer, each text has to be read.
  if (hub().AccountStore.accounts().length < 2) return [];
  const known = new Set(rows.map(({ icsuid, accountId }) => `${accountId} ${icsuid}`));
  const isLacking = (row: Event) => {
    const organizer = organizingAccount(row);
    return organizer !== undefined && !known.has(`${organizer} ${row.icsuid}`);
  };
  return [...new Set(rows.filter(isLacking).map(({ icsuid }) => icsuid))];
}

/**
 * Adds the copies that count for such meetings, so that they don't stay in sight at their old hour. Comes at once
 * where there are none, as nearly always.
 *
 * @param hiddenCalendars their ids
 */
export function withOrganizersCopies(
  rows: readonly Event[],
  hiddenCalendars: readonly string[],
): readonly Event[] | Promise<readonly Event[]> {
  const meetings = meetingsWithoutOrganizer(rows);
  if (meetings.length === 0) return rows;
  return readCopies(rows, meetings, hiddenCalendars).catch(error => {
    // The calendar would show no further change. What is known is right, but for an hour perhaps.
    console.warn('Could not read the organizers’ copies of meetings', error);
    return rows;
  });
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
  return rows.filter(
    row =>
      row.accountId !== accountId &&
      organizingAccount(row) === accountId &&
      (!recurrenceId || row.recurrenceId === recurrenceId),
  );
}

async function readCopies(
  rows: readonly Event[],
  meetings: readonly string[],
  hiddenCalendars: readonly string[],
): Promise<readonly Event[]> {
  const { DatabaseStore } = hub();
  const copies = await DatabaseStore.findAll<Event>(Event, [Event.attributes.icsuid.in(meetings)]);
  const organizers = copies.filter(
    row => organizingAccount(row) === row.accountId && !hiddenCalendars.includes(row.calendarId),
  );
  return [...rows, ...organizers];
}
