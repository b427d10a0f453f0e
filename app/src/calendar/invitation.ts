import ICAL from 'ical.js';
import { organizerEmail, parseICSString, selfParticipant } from '../calendar-utils';
import { hub } from '../global/hub';
import { parseCalendar } from '../icalendar/calendar-text';
import { type EventDate, eventsOf, isException, ownDate } from '../icalendar/event-dates';
import { isOfSameOrganizer } from '../icalendar/event-organizer';
import { withGuest } from '../icalendar/event-text';
import { singleDate } from '../icalendar/guest-news';
import { hasNewsFor, isOvertaken } from '../icalendar/organizer-news';

/** What a calendar file in a message is about. */
export interface Invitation {
  readonly ics: string;
  readonly event: ICAL.Event;
  readonly date: EventDate;
  readonly method: 'request' | 'reply' | 'cancel' | 'counter';
  /** The message asks for an answer in so many words. Tickets and bookings don't. */
  readonly isRequest: boolean;
  /** Between an organizer and guests, about one event. All else is also a file for other calendars. */
  readonly isLetter: boolean;
  /** The person's calendar has the meeting as it was before. It learns of the change with their answer. */
  readonly isUpdate?: boolean;
  /** About a date that went when all dates were moved. An answer to it would mean nothing. */
  readonly isOvertaken?: boolean;
}

/** Null for an event without a start. Fails when the text cannot be read. */
export function readInvitation(ics: string): Invitation | null {
  const { root, event } = parseICSString(ics);
  const date = event.component ? ownDate(event.component) : null;
  if (!date) return null;
  const method = String(root.getFirstPropertyValue('method') ?? '').toLowerCase();
  const others = OTHER_METHODS.find(known => known === method);
  // Surgeries and booking sites "invite", too, and nobody could hear an answer.
  const isRequest = method === 'request' && organizerEmail(event) !== null;
  const uids = new Set(eventsOf(root).map(each => each.getFirstPropertyValue('uid')));
  const isLetter = (isRequest || others !== undefined) && uids.size === 1;
  return { ics, event, date, method: others ?? 'request', isRequest, isLetter };
}

/**
 * The invitation as it names the account's owner. Who was invited by a list, or by a guest who has passed it on, is
 * added to the guests. Null for somebody who has nothing to answer.
 */
export function invitationTo(accountId: string, invitation: Invitation): Invitation | null {
  const { ics, event, isRequest, isUpdate } = invitation;
  const organizer = organizerEmail(event);
  if (organizer === null) return null;
  if (selfParticipant(event, accountId)) return invitation;
  const { AccountStore } = hub();
  const account = AccountStore.accountForId(accountId);
  const isOwn = AccountStore.accountForEmail(organizer)?.id === accountId;
  if (!isRequest || !account || isOwn) return null;
  const { emailAddress: email, name } = account;
  const named = readInvitation(withGuest(ics, { email, name }));
  return named && { ...named, isRequest, isUpdate };
}

/** A guest who has another idea writes a "counter". All that has another name invites. */
const OTHER_METHODS = ['reply', 'cancel', 'counter'] as const;

/**
 * The calendar's copy has the person's answer and later changes in it; of an invitation to one date of a series, in
 * that date's text. An invitation that is newer than it, because the meeting has moved, is asked for itself. So is one
 * by somebody else than the organizer. What a guest has answered or proposed stands in their text alone, unless the
 * calendar's server reads the mail.
 */
export function newerOf(invitation: Invitation, stored: Invitation): Invitation {
  if (['reply', 'counter'].includes(invitation.method)) return invitation;
  const [sent, known] = [invitation.event.component, stored.event.component];
  if (!isOfSameOrganizer(sent, known)) return invitation;
  const { method, isRequest, isLetter } = invitation;
  if (method === 'request' && isOfDatesGone(invitation, stored)) {
    return { ...stored, method, isRequest, isLetter, isOvertaken: true };
  }
  if (hasNewsFor(stored.ics, invitation.ics)) return { ...invitation, isUpdate: true };
  if (!isException(sent)) return { ...stored, method, isRequest, isLetter };
  // Null once the date is called off. What the calendar says of the series would speak of all dates.
  const date = singleDate(stored.ics, invitation.date.scheduledStart);
  const copy = date === null ? invitation : (readInvitation(date) ?? invitation);
  return { ...copy, method, isRequest, isLetter };
}

const isOfDatesGone = (invitation: Invitation, stored: Invitation): boolean =>
  eventsOf(parseCalendar(invitation.ics)).every(
    event => isException(event) && isOvertaken(stored.ics, event),
  );
