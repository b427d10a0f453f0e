import type ICAL from 'ical.js';

/** What of an event the search finds it by. */
export interface EventWords {
  readonly title: string;
  readonly description: string;
  readonly location: string;
  readonly participants: string;
}

export const NO_WORDS: EventWords = { title: '', description: '', location: '', participants: '' };

/** Of a series with its exceptions. */
export function eventWords(events: readonly ICAL.Component[]): EventWords {
  const words = (name: string) =>
    [...new Set(events.map(event => String(event.getFirstPropertyValue(name) ?? '')))]
      .filter(Boolean)
      .join(' ');
  const people = events.flatMap(event =>
    [...event.getAllProperties('organizer'), ...event.getAllProperties('attendee')].flatMap(
      person => [
        String(person.getFirstParameter('cn') ?? ''),
        String(person.getFirstValue() ?? '').replace(/^mailto:/i, ''),
      ],
    ),
  );
  return {
    title: words('summary'),
    description: words('description'),
    location: words('location'),
    participants: [...new Set(people)].filter(Boolean).join(' '),
  };
}
