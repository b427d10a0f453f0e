import type ICAL from 'ical.js';
import { searchedText } from '../utils/searched-text';

/** What of an event the search finds it by, as `searchedText` writes it. */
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
    wordsOf(events.map(event => String(event.getFirstPropertyValue(name) ?? '')));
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
    participants: wordsOf(people),
  };
}

function wordsOf(texts: readonly string[]): string {
  return searchedText([...new Set(texts)].filter(Boolean).join(' '));
}
