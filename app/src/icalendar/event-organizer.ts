import type ICAL from 'ical.js';

/**
 * Whether an invitation comes from the organizer of the event that the person's calendar has under its
 * name. Guests and strangers know that name too, and must not change the event by it.
 */
export function isOfSameOrganizer(invitation: ICAL.Component, stored: ICAL.Component): boolean {
  const organizer = organizerOf(stored);
  return organizer === '' || organizer === organizerOf(invitation);
}

/**
 * Null for an event of nobody else. Empty when its server knows people by names of its own; the mail
 * address may stand beside that.
 */
export function organizerOf(event: ICAL.Component): string | null {
  const organizer = event.getFirstProperty('organizer');
  return organizer ? addressOfPerson(organizer).toLowerCase() : null;
}

/** Empty for a person of whom only the name is told by which their server knows them. */
export function addressOfPerson(person: ICAL.Property): string {
  const address = [person.getFirstValue(), person.getFirstParameter('email')]
    .map(String)
    .find(text => text.includes('@'));
  return (address ?? '').replace(/^mailto:/i, '').trim();
}

/** Tells the people of an event apart, whether or not their mail address is known. */
export const nameOfPerson = (person: ICAL.Property) =>
  addressOfPerson(person) || String(person.getFirstValue() ?? '');
