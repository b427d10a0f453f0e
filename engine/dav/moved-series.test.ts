import { expect, it } from 'vitest';
import { parseCalendar } from '../../app/src/icalendar/calendar-text';
import { datesInWindow } from '../../app/src/icalendar/event-dates';
import { merge } from './object-changes';

const event = (...lines: string[]) => ['BEGIN:VEVENT', 'UID:1', ...lines, 'END:VEVENT'];
const calendar = (...lines: string[]) =>
  ['BEGIN:VCALENDAR', 'VERSION:2.0', ...lines, 'END:VCALENDAR', ''].join('\r\n');
/** Each Monday of January 2027. */
const board = (start: string, ...lines: string[]) =>
  event(`DTSTART:202701${start}0000Z`, 'DURATION:PT1H', 'RRULE:FREQ=WEEKLY;COUNT=3', ...lines);
const toTuesday = event(
  ...['RECURRENCE-ID:20270111T100000Z', 'DTSTART:20270112T110000Z', 'DTEND:20270112T120000Z'],
);

/** With a title of its own. */
const alone = (hour: string, ...lines: string[]) =>
  event(
    ...[`RECURRENCE-ID:20270111T${hour}0000Z`, `DTSTART:20270111T${hour}0000Z`, 'DURATION:PT1H'],
    ...['SUMMARY:With Ada', ...lines],
  );

const asBefore = calendar(...board('04T10'));
const asNamed = calendar(...board('04T10'), ...alone('10'));
const anHourEarlier = calendar(...board('04T09'));
const withoutFirst = calendar(...board('11T10'));
const oneElsewhere = calendar(...board('04T10'), ...toTuesday);
const oneTakenOut = calendar(...board('04T10', 'EXDATE:20270111T100000Z'));

it.each<[string, string, string, string[], string?]>([
  ['moves one of them', anHourEarlier, oneElsewhere, ['04T09', '12T11', '18T09']],
  ['takes one out', anHourEarlier, oneTakenOut, ['04T09', '18T09']],
  [
    'moves one, and only the first is gone',
    withoutFirst,
    oneElsewhere,
    ['12T11', '18T10', '25T10'],
  ],
  [
    'changes one that had a text of its own',
    calendar(...board('04T09'), ...alone('09')),
    calendar(...board('04T10'), ...alone('10', 'LOCATION:Garden')),
    ['04T09', '11T09', '18T09'],
    asNamed,
  ],
])('one program moves all dates, the other %s', (_, all, one, expected, before = asBefore) => {
  for (const [ours, theirs] of [
    [all, one],
    [one, all],
  ] as const) {
    const { text } = merge(before, ours, theirs, 'theirs');
    const window = { start: Date.parse('2027-01-01') / 1000, end: Date.parse('2027-02-01') / 1000 };
    const starts = datesInWindow(parseCalendar(text), window)
      .map(({ start }) => new Date(start * 1000).toISOString().slice(8, 13))
      .sort();
    expect(starts).toEqual(expected);
  }
});
