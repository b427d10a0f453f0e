import ICAL from 'ical.js';
import { Contact } from './flux/models/contact';
import { findEvent } from './icalendar/edited-text';
import { RegExpUtils } from './regexp-utils';

/** What the hub offers as `CalendarUtils`: reads iCalendar texts for invitations and the calendar. */

/** Addresses of a calendar that a server lists but that holds nothing of its own. */
const PHANTOM_MASTER_PATHS = ['%2amorvath-master', '*morvath-master'];

export interface ParsedCalendarText {
  readonly root: ICAL.Component;
  /** The series, when there are single dates beside it. */
  readonly event: ICAL.Event;
}

export interface CleanParticipant {
  readonly component: ICAL.Property;
  /** Such as "ACCEPTED" or "NEEDS-ACTION". */
  readonly status: string;
  /** Such as "REQ-PARTICIPANT". */
  readonly role: string;
  readonly email: string | null;
}

/** Fails when the text is not iCalendar. */
export function parseICSString(ics: string): ParsedCalendarText {
  const { root, event } = findEvent(ics);
  return { root, event: new ICAL.Event(event ?? undefined) };
}

/** The address in the value of an ORGANIZER or ATTENDEE, in lower case. */
export function emailFromParticipantURI(uri: string | null | undefined): string | null {
  if (!uri) return null;
  if (/^mailto:/i.test(uri)) {
    const address = uri.slice('mailto:'.length).toLowerCase();
    return address.includes('@') ? address : null;
  }
  return uri.match(RegExpUtils.emailRegex())?.[0].toLowerCase() ?? null;
}

export function cleanParticipants(icsEvent: ICAL.Event): CleanParticipant[] {
  return icsEvent.attendees.map(component => ({
    component,
    status: component.getFirstParameter('partstat') || 'NEEDS-ACTION',
    role: component.getFirstParameter('role') || 'REQ-PARTICIPANT',
    email: emailOf(component),
  }));
}

/** Null where nobody tells it. */
export function organizerEmail({ component }: ICAL.Event): string | null {
  const organizer = component.getFirstProperty('organizer');
  return organizer && emailOf(organizer);
}

/** Servers that know people by names of their own write the mail address beside them. */
function emailOf(person: ICAL.Property): string | null {
  const texts = [...person.getValues(), person.getFirstParameter('email') ?? ''];
  return texts.map(text => emailFromParticipantURI(String(text))).find(Boolean) ?? null;
}

/** The attendee that is the account's owner. */
export function selfParticipant(
  icsEvent: ICAL.Event,
  accountId: string,
): CleanParticipant | undefined {
  return cleanParticipants(icsEvent).find(({ email }) => new Contact({ email }).isMe(accountId));
}

export function isPhantomMasterCalendar(
  calendar: { readonly path?: string | null } | null | undefined,
): boolean {
  return PHANTOM_MASTER_PATHS.some(marker => calendar?.path?.includes(marker));
}
