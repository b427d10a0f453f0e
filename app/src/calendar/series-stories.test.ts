/*
 * Makes random edits to several kinds of series and compares the result with a simple model after
 * each one. A `Story` holds the calendar text, the list of expected dates and a `GuestsCalendar`
 * for each person. `edit` changes model and text side by side and delivers the resulting letters
 * to their addressees; `check` then reads the text and the guests' calendars and holds both
 * against the model. The model keeps clock times of the series and turns them into instants only
 * when they are compared or handed to a form.
 */
import type ICAL from 'ical.js';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Random } from '../../../testing/mailbox/random';
import { Event } from '../flux/models/event';
import { parseCalendar } from '../icalendar/calendar-text';
import { datesInWindow, isCalledOff, isException, timesOf } from '../icalendar/event-dates';
import { addressOfPerson } from '../icalendar/event-organizer';
import { type GuestNews, guestNews, newerThan } from '../icalendar/guest-news';
import { addExclusionDate, isRecurringEvent } from '../icalendar/series-text';
import { clockAt, instantOfClock } from '../icalendar/time-zones';
import { editedDate, editedEvent, endedSeries, type EventForm, storedFields } from './event-form';
import type { EventOccurrence } from './occurrences';

/**
 * Chance edits series as other programs write them: single dates, all dates, the end. After each edit the calendar has
 * to say what a person expects, and so do the calendars of the guests, who know the letters alone.
 */

const HOUR = 3600;
const DAY = 24 * HOUR;
const NOW = Date.parse('2027-01-04T08:00Z');
/**
 * In seconds, as the times of events are, while `NOW` is in milliseconds. The 400 days reach well
 * past the last date of each series, the latest being in June 2027.
 */
const EVERYTHING = { start: NOW / 1000, end: NOW / 1000 + 400 * DAY };

/**
 * Most of these run across a change to summer time, on 14 March 2027 in New York or on 28 March in
 * Berlin, so counting in seconds where the clock is meant would show. The UNTIL of 21:00 UTC is
 * 17:00 in New York by then, which makes 12 April the last date.
 */
const SERIES = {
  'from Outlook': [
    'DTSTART;TZID=W. Europe Standard Time:20270302T090000',
    'DTEND;TZID=W. Europe Standard Time:20270302T100000',
    'RRULE:FREQ=WEEKLY;COUNT=7;INTERVAL=1;BYDAY=TU;WKST=MO',
  ],
  'in New York': [
    'DTSTART;TZID=America/New_York:20270301T170000',
    'DURATION:PT45M',
    'RRULE:FREQ=WEEKLY;UNTIL=20270412T210000Z',
  ],
  'with a date beside its rule': [
    ...['DTSTART:20270305T100000Z', 'DTEND:20270305T110000Z', 'RRULE:FREQ=DAILY;COUNT=4'],
    'RDATE:20270320T100000Z',
  ],
  'with a name for each date': [
    ...['DTSTART;TZID=Europe/Berlin:20270302T090000', 'DURATION:PT1H'],
    `RDATE;VALUE=PERIOD;TZID=Europe/Berlin:${['02', '16', '30'].map(day => `202703${day}T090000/PT1H`).join()}`,
  ],
  'over midnight': [
    'DTSTART;TZID=Europe/Berlin:20270324T220000',
    'DTEND;TZID=Europe/Berlin:20270325T020000',
    'RRULE:FREQ=DAILY;COUNT=6',
  ],
  'on the last day of the month': [
    'DTSTART;TZID=Europe/Berlin:20270131T120000',
    'DTEND;TZID=Europe/Berlin:20270131T130000',
    'RRULE:FREQ=MONTHLY;BYMONTHDAY=-1;COUNT=6',
  ],
  'by the clock wherever one is': [
    ...['DTSTART:20270325T070000', 'DTEND:20270325T071500', 'RRULE:FREQ=DAILY;COUNT=6'],
  ],
  'on whole days': [
    'DTSTART;VALUE=DATE:20270326',
    'DTEND;VALUE=DATE:20270327',
    'RRULE:FREQ=DAILY;INTERVAL=2;COUNT=6',
  ],
};
const PEOPLE = ['ben', 'cleo', 'dan'];

const textOf = (lines: readonly string[]) =>
  [
    ...['BEGIN:VCALENDAR', 'VERSION:2.0', 'BEGIN:VEVENT', 'UID:1', 'DTSTAMP:20270101T000000Z'],
    ...['SUMMARY:Round', 'LOCATION:Room 2', 'SEQUENCE:3', 'ORGANIZER:mailto:ann@example.org'],
    ...['ATTENDEE:mailto:ann@example.org', 'ATTENDEE:mailto:ben@example.org', ...lines],
    ...['END:VEVENT', 'END:VCALENDAR'],
  ].join('\r\n');

/** What somebody sees of one date. */
interface Seen {
  readonly start: number;
  readonly end: number;
  readonly title: string;
  readonly location: string;
  readonly guests: readonly string[];
}

/** What is expected of it. Times are what the clocks of the series show. */
interface Expected {
  /**
   * The time the series itself gives this date. It identifies the date even after that has been
   * moved alone, when `clock` differs from it.
   */
  scheduled: number;
  clock: number;
  /**
   * For whole days this is the difference between two clock times, so a day counts 86,400 seconds
   * even when it really has 23 hours. For other events it is the time that really passes.
   */
  length: number;
  title: string;
  location: string;
  guests: readonly string[];
}

const wordsOf = (event: ICAL.Component, name: string) =>
  String(event.getFirstPropertyValue(name) ?? '');
const guestsOf = (event: ICAL.Component) =>
  event.getAllProperties('attendee').map(person => addressOfPerson(person).split('@')[0]!);

const datesOf = (ics: string) =>
  datesInWindow(parseCalendar(ics), EVERYTHING).sort((one, other) => one.start - other.start);

/**
 * Dates called off are left out, and guests are sorted, so that neither a cancelled date nor the
 * order of invitations makes a difference.
 */
const seen = (ics: string): Seen[] =>
  inOrder(
    datesOf(ics)
      .filter(({ component }) => !isCalledOff(component))
      .map(({ start, end, component }) => ({
        ...{ start, end, title: wordsOf(component, 'summary') },
        location: wordsOf(component, 'location'),
        guests: guestsOf(component).sort(),
      })),
  );

/** A guest's program, which goes by the standard: it knows what letters said, and passes over older ones. */
class GuestsCalendar {
  /**
   * The head of the latest letter up to its first event. `seenBy` puts it in front of the stored
   * events to get a calendar that can be parsed again.
   */
  private zones = '';
  /**
   * Events by their RECURRENCE-ID; the empty key is the series itself.
   */
  private readonly texts = new Map<string, string>();

  receive({ method, ics }: GuestNews): void {
    this.zones = ics.slice(0, ics.indexOf('BEGIN:VEVENT'));
    // The lazy repeat stops at the nearest END:VEVENT, so each event becomes a text of its own.
    const events = ics.match(/BEGIN:VEVENT[^]*?END:VEVENT\r\n/g)!;
    const isWhole = events.some(event => dateOf(event) === '');
    // One newer event is enough for the letter to be taken in full.
    const isNews = events.some(event => isLater(event, this.texts.get(dateOf(event))));
    if (!isNews) return;
    // A letter with the series itself replaces all that was known, single dates included. It
    // therefore has to bring along the exceptions that still hold.
    if (isWhole) this.texts.clear();
    if (isWhole && method === 'CANCEL') return;
    // Who has never heard of a date has none to take out.
    for (const event of events) {
      // The event of a cancelled date is stored too, and `seen` leaves it out once it is marked as
      // called off.
      if (method === 'REQUEST' || this.has(event)) this.texts.set(dateOf(event), event);
    }
  }

  seenBy(guest: string): Seen[] {
    const text = `${this.zones}${[...this.texts.values()].join('')}END:VCALENDAR`;
    return this.texts.size === 0 ? [] : seen(text).filter(({ guests }) => guests.includes(guest));
  }

  private has(event: string): boolean {
    // Whoever knows the series, under the empty key, knows its dates as well.
    return this.texts.has(dateOf(event)) || this.texts.has('');
  }
}

/**
 * Skips parameters up to the first colon: "RECURRENCE-ID;TZID=Europe/Berlin:20270302T090000" gives
 * "20270302T090000".
 */
const dateOf = (event: string) => /RECURRENCE-ID.*?:(\S+)/.exec(event)?.[1] ?? '';

/**
 * SEQUENCE decides, and DTSTAMP only between equal numbers; stamps of this form sort correctly as
 * text. An unknown event counts as -1 with an empty stamp, so a first letter with a stamp is news.
 */
function isLater(event: string, known = ''): boolean {
  const [[number, stamp], [knownNumber, knownStamp]] = [event, known].map(text => [
    Number(/SEQUENCE:(\d+)/.exec(text)?.[1] ?? -1),
    /DTSTAMP:(\S+)/.exec(text)?.[1] ?? '',
  ]) as [[number, string], [number, string]];
  return number > knownNumber || (number === knownNumber && stamp > knownStamp);
}

class Story {
  private ics: string;
  private readonly dates: Expected[];
  /** What is said of all dates. */
  private all: Expected;
  /**
   * People not invited yet have a calendar as well, since it has to stay empty until a letter
   * reaches them.
   */
  private readonly calendars = new Map(PEOPLE.map(name => [name, new GuestsCalendar()]));
  private readonly zone: ICAL.Timezone | null;
  private readonly isAllDay: boolean;
  private readonly isWeekly: boolean;
  readonly told: string[] = [];

  constructor(
    lines: readonly string[],
    private readonly random: Random,
  ) {
    this.ics = textOf(lines);
    this.isWeekly = this.ics.includes('FREQ=WEEKLY');
    const { zone, isAllDay } = timesOf(datesOf(this.ics)[0]!.component)!;
    [this.zone, this.isAllDay] = [zone, isAllDay];
    this.dates = datesOf(this.ics).map(({ start, end, component }) => ({
      ...{ scheduled: clockAt(start, zone), clock: clockAt(start, zone) },
      length: isAllDay ? clockAt(end, zone) - clockAt(start, zone) : end - start,
      title: wordsOf(component, 'summary'),
      location: wordsOf(component, 'location'),
      guests: guestsOf(component),
    }));
    this.all = { ...this.dates[0]! };
    // Ben is the one among `PEOPLE` who is a guest from the start, so only he has the first
    // letter.
    this.calendars.get('ben')!.receive({ method: 'REQUEST', ics: this.ics, to: [] });
  }

  isOver(): boolean {
    return this.dates.length < 2 || !isRecurringEvent(this.ics);
  }

  edit(): void {
    // Moves the clock on by a minute, so that a stamp taken during this edit is later than those
    // before.
    vi.setSystemTime(Date.now() + 60_000);
    const date = this.random.pick(this.dates);
    const scheduledStart = instantOfClock(date.scheduled, this.zone);
    const shown = this.shown(date);
    const hasOwnText = isException(shown.component);
    // Of ten equal chances, one takes out a date, one ends the series, and eight change a field.
    const deed = this.random.below(10);
    if (deed === 0) {
      this.told.push(`take out ${label(date)}`);
      this.dates.splice(this.dates.indexOf(date), 1);
      return this.write(ics => addExclusionDate(ics, scheduledStart, this.isAllDay));
    }
    // Has to be made before the model changes, as `Object.assign` below alters `date` in place and
    // the form must show the old values.
    const form = this.formOf(shown, date);
    if (deed === 1) {
      this.told.push(`end with ${label(date)}`);
      const isLater = (other: Expected) => other.scheduled > date.scheduled;
      // Popping from the end works because the dates are in the order of `scheduled`, which
      // `changeAll` keeps by shifting them equally. The picked date is not later than itself, so
      // the list never runs empty.
      while (isLater(this.dates.at(-1)!)) this.dates.pop();
      return this.write(ics => endedSeries(ics, scheduledStart, form, { ...form, repeat: 'none' }));
    }
    const changed = this.changed(date);
    // A date with a text of its own is only ever edited alone; for the others it is an even
    // chance.
    const isForAll = !hasOwnText && this.random.chance(0.5);
    this.told.push(`${isForAll ? 'all' : 'only'} ${label(date)}: ${JSON.stringify(changed)}`);
    const next = { ...date, ...changed };
    const after = { ...form, ...this.fieldsOf(next) };
    if (isForAll) this.changeAll(date, next);
    else Object.assign(date, next);
    this.write(ics =>
      isForAll ? editedEvent(ics, form, after) : editedDate(ics, scheduledStart, form, after),
    );
  }

  check(): void {
    const told = this.told.join('\n');
    const expected = inOrder(this.dates.map(date => this.seen(date)));
    expect(seen(this.ics), told).toEqual(expected);
    for (const [name, calendar] of this.calendars) {
      expect(calendar.seenBy(name), `${name} after\n${told}`).toEqual(
        expected.filter(({ guests }) => guests.includes(name)),
      );
    }
  }

  /** Each by itself: what was said of one date alone stays. */
  private changeAll(date: Expected, next: Expected): void {
    const shift = next.clock - date.clock;
    const [invited, leaves] = [
      without(next.guests, date.guests),
      without(date.guests, next.guests),
    ];
    for (const each of this.dates) {
      // A date still at its scheduled time moves along. One that was moved alone stays where it
      // is, though its scheduled time shifts: from 9:00 scheduled and 11:00 shown, half an hour
      // later makes 9:30 and 11:00.
      if (each.clock === each.scheduled) each.clock += shift;
      each.scheduled += shift;
      for (const name of ['length', 'title', 'location'] as const) {
        // A value that differs from that of all dates was set for this one alone, and stays.
        if (each[name] === this.all[name]) Object.assign(each, { [name]: next[name] });
      }
      // No guests here while the series has some means they were removed from this date alone, so
      // new ones are not added either.
      if (each.guests.length === 0 && this.all.guests.length > 0) continue;
      // The invited are taken out before they are appended, so that nobody already on this date
      // appears twice.
      each.guests = [...without(each.guests, [...leaves, ...invited]), ...invited];
    }
    // Comes last, because the comparisons in the loop need the old values.
    this.all = { ...next };
  }

  private changed(date: Expected): Partial<Expected> {
    const { random } = this;
    // A step is half an hour, or a full day for events whose limits are dates.
    const half = this.isAllDay ? DAY : HOUR / 2;
    switch (random.below(5)) {
      case 0:
        return { title: `Round ${random.below(1000)}` };
      case 1:
        return { location: `Room ${random.below(1000)}` };
      case 2:
        // Weekly series may also move by a day. In a daily one with times, the date would land on
        // its neighbour.
        return { clock: date.clock + random.pick([-half, half, this.isWeekly ? DAY : half]) };
      case 3:
        return { length: date.length + half };
      default: {
        const guest = random.pick(PEOPLE);
        const others = without(date.guests, [guest]);
        // If taking the guest out shortened the list, they were on it and now leave; otherwise
        // they are added.
        return { guests: others.length < date.guests.length ? others : [...others, guest] };
      }
    }
  }

  private write(edit: (ics: string) => string): void {
    const edited = edit(this.ics);
    const after = newerThan(edited, this.ics);
    const news = guestNews(this.ics, after);
    // The letters were made from `after`, so this very text is kept when there are any. Without
    // letters the plain edit stands.
    this.ics = news.length > 0 ? after : edited;
    for (const letter of news) {
      // Only addressees learn of an edit, so a guest forgotten in `to` shows up in `check`. Ann
      // has no calendar here, and a letter to her would make the test fail.
      for (const guest of letter.to) this.calendars.get(guest.split('@')[0]!)!.receive(letter);
    }
  }

  private shown(date: Expected) {
    const scheduledStart = instantOfClock(date.scheduled, this.zone);
    // Looks for the scheduled start, since the actual one may have been moved.
    return datesOf(this.ics).find(each => each.scheduledStart === scheduledStart)!;
  }

  private formOf({ component }: ReturnType<Story['shown']>, date: Expected): EventForm {
    const recurrenceIdStart = isException(component)
      ? instantOfClock(date.scheduled, this.zone)
      : undefined;
    const stored = new Event({ ics: this.ics });
    return {
      ...{ notes: '', allDay: this.isAllDay, ...this.fieldsOf(date) },
      ...storedFields(stored, { recurrenceIdStart } as EventOccurrence, 'Europe/Berlin'),
    };
  }

  private fieldsOf(date: Expected) {
    const { start, end, title, location, guests } = this.seen(date);
    const attendees = guests.map(name => ({
      ...{ email: `${name}@example.org`, name: '', partstat: 'NEEDS-ACTION' },
    }));
    return { start, end, title, location, attendees };
  }

  private seen({ clock, length, title, location, guests }: Expected): Seen {
    const start = instantOfClock(clock, this.zone);
    // Whole days end by the clock: 28 March 2027 in Berlin ends at the next midnight, though only
    // 82,800 seconds later.
    const end = this.isAllDay ? instantOfClock(clock + length, this.zone) : start + length;
    return { start, end, title, location, guests: [...guests].sort() };
  }
}

const without = (some: readonly string[], others: readonly string[]) =>
  some.filter(each => !others.includes(each));
/**
 * The order of their JSON text serves only to make two lists comparable. Both sides must therefore
 * build `Seen` with its keys in the same sequence.
 */
const inOrder = (dates: readonly Seen[]) =>
  [...dates].sort((one, other) => (JSON.stringify(one) < JSON.stringify(other) ? -1 : 1));
/**
 * Reads the clock time as if it were UTC, which gives for example "03-02T09:00".
 */
const label = ({ scheduled }: Expected) => new Date(scheduled * 1000).toISOString().slice(5, 16);

beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  // Only `Date` is replaced; timers keep running as usual.
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

it.each(Object.entries(SERIES))('a series %s says what was asked for, to all', (_, lines) => {
  // Up to ten edits for each seed, checked one by one, so a failure appears right after the edit
  // that caused it, with the whole story in its message.
  for (let seed = 0; seed < 14; seed += 1) {
    const story = new Story(lines, new Random(seed));
    for (let step = 0; step < 10 && !story.isOver(); step += 1) {
      story.edit();
      story.check();
    }
  }
});
