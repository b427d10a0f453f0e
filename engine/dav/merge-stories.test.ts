import { expect, it } from 'vitest';
import { parseCalendar } from '../../app/src/icalendar/calendar-text';
import { datesInWindow } from '../../app/src/icalendar/event-dates';
import { endSeries } from '../../app/src/icalendar/series-end';
import {
  addExclusionDate,
  applyEditsToException,
  createRecurrenceException,
  moveSeries,
} from '../../app/src/icalendar/series-text';
import { Random } from '../../testing/mailbox/random';
import { merge } from './object-changes';

/**
 * Chance lets two people change one series, each by themselves. Whose change reaches the server first must not decide
 * which dates there are.
 */

const HOUR = 3600;
const WEEK = 7 * 24 * HOUR;
const FIRST = Date.parse('2027-01-04T18:00Z') / 1000;
const DATES = [0, 1, 2, 3, 4, 5].map(week => FIRST + week * WEEK);

/** All numbered, as most programs write them. */
const SERIES = [
  ...['BEGIN:VCALENDAR', 'VERSION:2.0', 'BEGIN:VEVENT', 'UID:1', 'DTSTAMP:20261201T000000Z'],
  ...['SUMMARY:Choir', 'LOCATION:Hall', 'SEQUENCE:2', 'DTSTART;TZID=Europe/Berlin:20270104T190000'],
  ...['DURATION:PT1H', 'RRULE:FREQ=WEEKLY;COUNT=6', 'END:VEVENT', 'END:VCALENDAR', ''],
].join('\r\n');

function withOwnText(ics: string, date: number, location?: string, shift = 0): string {
  const start = date + shift;
  const changed = createRecurrenceException(ics, date, start, start + HOUR, false);
  return location
    ? applyEditsToException(changed.masterIcs, changed.recurrenceId, { location })
    : changed.masterIcs;
}

const DEEDS: Readonly<Record<string, (ics: string, date: number) => string>> = {
  'take out': (ics, date) => addExclusionDate(ics, date, false),
  'end with': endSeries,
  'change the room of': (ics, date) => withOwnText(ics, date, 'Church'),
  'move only': (ics, date) => withOwnText(ics, date, undefined, 2 * HOUR),
  'move all with': (ics, date) =>
    moveSeries(ics, date, { start: date + HOUR, end: date + 2 * HOUR, isAllDay: false }),
  'rename all with': ics =>
    ics.replaceAll('SUMMARY:Choir', 'SUMMARY:Singing').replace('SEQUENCE:2', 'SEQUENCE:3'),
};

const datesOf = (ics: string) =>
  datesInWindow(parseCalendar(ics), { start: FIRST - WEEK, end: FIRST + 9 * WEEK })
    .map(({ start, component }) =>
      [
        new Date(start * 1000).toISOString().slice(5, 16),
        ...['summary', 'location'].map(name => component.getFirstPropertyValue(name)),
      ].join(' '),
    )
    .sort();

it('two people’s changes of a series come to the same, whoever was first', () => {
  let agreed = 0;
  for (let seed = 0; seed < 400; seed += 1) {
    const random = new Random(seed);
    // Other programs give all parts the same number.
    const inPark = withOwnText(SERIES, random.pick(DATES), 'Park').replace('CE:3', 'CE:2');
    const before = random.chance(0.7) ? inPark : SERIES;
    const told: string[] = [];
    const [ann, ben] = [0, 1].map(() => {
      const date = random.pick(DATES);
      const deed = random.pick(Object.keys(DEEDS));
      told.push(`${deed} ${new Date(date * 1000).toISOString().slice(5, 10)}`);
      return DEEDS[deed]!(before, date);
    }) as [string, string];
    const [one, other] = [merge(before, ann, ben, 'theirs'), merge(before, ben, ann, 'theirs')];
    // Both have said something of the same: then both versions are kept.
    if (one.isConflict || other.isConflict) continue;
    agreed += 1;
    expect(datesOf(one.text), `${seed}: ${told.join(', ')}`).toEqual(datesOf(other.text));
  }
  expect(agreed).toBeGreaterThan(200);
});
