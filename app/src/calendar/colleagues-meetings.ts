import { Calendar } from '../flux/models/calendar';
import { Event } from '../flux/models/event';
import { hub } from '../global/hub';
import { parseCalendar } from '../icalendar/calendar-text';
import { eventsOf } from '../icalendar/event-dates';
import { addressOfPerson } from '../icalendar/event-organizer';
import { organizingAccount } from './occurrences';

/** Tells events that lie in the calendars which colleagues share with the person. */
export function areColleagues(calendars: readonly Calendar[]): (event: Event) => boolean {
  const shared = new Set(calendars.filter(({ isOthers }) => isOthers).map(({ id }) => id));
  return ({ calendarId }) => shared.has(calendarId);
}

export async function isColleagues(event: Event): Promise<boolean> {
  return areColleagues(await hub().DatabaseStore.findAll<Calendar>(Calendar))(event);
}

/** UIDs of what the person has deleted from their own calendars. A colleague's shows it at the same place. */
const deletedHere = new Set<string>();

export function noteOwnDeletion({ icsuid }: Event): void {
  deletedHere.add(icsuid);
}

/**
 * Whether an event in a colleague's calendar is the person's as well: one of their own calendars has it or had it a
 * moment ago, or they were invited. What they do with it concerns their own part alone, but there it may be the very
 * meeting, and its guests would be invited anew to what was called off.
 */
export async function isAlsoPersons(event: Event): Promise<boolean> {
  if (deletedHere.has(event.icsuid)) return true;
  const { DatabaseStore } = hub();
  const isColleaguesCopy = areColleagues(await DatabaseStore.findAll<Calendar>(Calendar));
  const { icsuid } = Event.attributes;
  const copies = await DatabaseStore.findAll<Event>(Event, [icsuid.equal(event.icsuid)]);
  const isInOwn = copies.some(copy => !isColleaguesCopy(copy));
  return isInOwn || (organizingAccount(event) === undefined && isInvited(event));
}

function isInvited({ ics }: Event): boolean {
  const { AccountStore } = hub();
  try {
    return eventsOf(parseCalendar(ics))
      .flatMap(event => event.getAllProperties('attendee'))
      .some(guest => AccountStore.accountForEmail(addressOfPerson(guest)) !== null);
  } catch {
    // A text that nobody can read invites nobody.
    return false;
  }
}
