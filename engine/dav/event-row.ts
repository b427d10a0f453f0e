import ICAL from 'ical.js';
import { parseCalendar } from '../../app/src/icalendar/calendar-text';
import { clockOf, DAY } from '../../app/src/icalendar/clock';
import { eventsOf, isException } from '../../app/src/icalendar/event-dates';
import { spanOf } from '../../app/src/icalendar/event-span';
import { eventWords, type EventWords, NO_WORDS } from '../../app/src/icalendar/event-words';
import { instantOf, instantOfClock } from '../../app/src/icalendar/time-zones';
import {
  type ContentComponent,
  readComponents,
  writeComponent,
} from '../../app/src/utils/content-lines';
import type { EventJSON, TodoJSON } from '../model-json';

type EventFacts = Pick<EventJSON, 'ics' | 'icsuid' | 'rid' | 'status' | 'rs' | 're'>;
type TodoFacts = Pick<TodoJSON, 'ics' | 'icsuid' | 'title' | 'due' | 'completed'>;

/**
 * What the columns of an event say, and its text with the series first: servers keep any order, and the
 * client takes the first event for the series. A text that nobody can read gives what its lines tell, so
 * that the person sees it and can delete it.
 */
export function readEvent(text: string): { facts: EventFacts; words: EventWords } {
  const ics = withSeriesFirst(text);
  try {
    const calendar = parseCalendar(ics);
    const events = eventsOf(calendar);
    const [first] = events;
    const span = spanOf(calendar);
    if (!first || !span) return readBroken(ics);
    const facts = {
      ics,
      icsuid: textOf(first, 'uid'),
      rid: isException(first) ? String(first.getFirstPropertyValue('recurrence-id')) : null,
      status: textOf(first, 'status').toUpperCase() || null,
      rs: span.start,
      re: span.end,
    };
    return { facts, words: eventWords(events) };
  } catch {
    return readBroken(ics);
  }
}

function withSeriesFirst(text: string): string {
  let calendar: ContentComponent | undefined;
  try {
    [calendar] = readComponents(text);
  } catch {
    return text;
  }
  if (!calendar) return text;
  const isOfDate = ({ name, lines }: ContentComponent) =>
    name === 'VEVENT' && lines.some(line => line.name === 'RECURRENCE-ID');
  const { components } = calendar;
  const firstDate = components.findIndex(isOfDate);
  const isOrdered = !components.some(
    (component, index) => component.name === 'VEVENT' && !isOfDate(component) && index > firstDate,
  );
  if (firstDate < 0 || isOrdered) return text;
  const ordered = [
    ...components.filter(component => !isOfDate(component)),
    ...components.filter(isOfDate),
  ];
  return writeComponent({ ...calendar, components: ordered });
}

/** A pattern's lines also begin behind a U+2028, of which a text may have a long row: no line goes on over one. */
function readBroken(ics: string): { facts: EventFacts; words: EventWords } {
  const [, year, month, day] = /^DTSTART[^:\r\n\u2028\u2029]*:(\d{4})(\d\d)(\d\d)/m.exec(ics) ?? [];
  const start = year ? Date.UTC(Number(year), Number(month) - 1, Number(day)) / 1000 : 0;
  const icsuid = /^UID[^:\r\n\u2028\u2029]*:(.*)$/m.exec(ics)?.[1]?.trim() ?? '';
  return {
    facts: { ics, icsuid, rid: null, status: null, rs: start, re: start + DAY },
    words: NO_WORDS,
  };
}

const textOf = (component: ICAL.Component, name: string) =>
  String(component.getFirstPropertyValue(name) ?? '');

/** Null when the text has no task that could be read. */
export function readTodo(ics: string): TodoFacts | null {
  let todo: ICAL.Component | null;
  try {
    const calendar = parseCalendar(ics);
    todo = calendar.name === 'vtodo' ? calendar : calendar.getFirstSubcomponent('vtodo');
  } catch {
    return null;
  }
  if (!todo) return null;
  const due = todo.getFirstPropertyValue('due');
  // One that was called off needs nobody either.
  const isOver = ['COMPLETED', 'CANCELLED'].includes(textOf(todo, 'status').toUpperCase());
  return {
    ics,
    icsuid: textOf(todo, 'uid'),
    title: textOf(todo, 'summary'),
    due: due instanceof ICAL.Time ? endOf(due) : 0,
    completed: isOver || todo.hasProperty('completed'),
  };
}

/** A task that names only a day may be done until its end. */
function endOf(due: ICAL.Time): number {
  return due.isDate ? instantOfClock(clockOf(due) + DAY - 1, due.zone) : instantOf(due);
}
