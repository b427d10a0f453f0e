/*
 * Checks how a letter about a repeating meeting is merged with the person's copy of it. The tests
 * build both texts from arrays of lines, join them with withOwnParts or withAnsweredDates, and
 * look at the resulting text. Where hours matter, startsOf expands the result to its dates in
 * January 2027. It is a const at the end, which works because only test callbacks call it, after
 * the module has been evaluated.
 */
import { describe, expect, it } from 'vitest';
import { parseCalendar } from '../../app/src/icalendar/calendar-text';
import { datesInWindow } from '../../app/src/icalendar/event-dates';
import { withAnswer, withAnsweredDates } from './invitations';
import { withOwnParts } from './own-copy';

const ann = 'ATTENDEE;PARTSTAT=ACCEPTED:mailto:ann@x.org';
const event = (...lines: string[]) => ['BEGIN:VEVENT', 'UID:1', ...lines, 'END:VEVENT'];
const calendar = (...events: string[][]) =>
  ['BEGIN:VCALENDAR', 'VERSION:2.0', ...events.flat(), 'END:VCALENDAR', ''].join('\r\n');

const reminder = ['BEGIN:VALARM', 'TRIGGER:-P1D', 'END:VALARM'];
const declined = event(
  ...['RECURRENCE-ID:20270111T090000Z', 'DTSTART:20270111T090000Z', 'DTEND:20270111T100000Z'],
  'ATTENDEE;PARTSTAT=DECLINED:mailto:ann@x.org',
);
/**
 * A weekly series from 4 January, with 25 January deleted by EXDATE and 11 January declined in a
 * text of its own.
 */
const copy = calendar(
  event(
    ...['DTSTART:20270104T090000Z', 'DTEND:20270104T100000Z', 'RRULE:FREQ=WEEKLY', 'SUMMARY:Old'],
    ...['EXDATE:20270125T090000Z', 'CATEGORIES:Work', ann, ...reminder],
  ),
  declined,
);
/**
 * The new text has neither the EXDATE nor the declined date. Another day or rule changes what
 * rhythmOf compares, and so how withOwnParts treats single dates.
 */
const updated = (day: string, rule = 'FREQ=WEEKLY') =>
  calendar(
    event(
      ...[`DTSTART:202701${day}T090000Z`, `DTEND:202701${day}T100000Z`, `RRULE:${rule}`],
      ...['SUMMARY:New', ann, 'BEGIN:VALARM', 'TRIGGER:-PT15M', 'END:VALARM'],
    ),
  );
const after = (invitation: string) => withOwnParts(invitation, copy, ['ann@x.org']);

it("keeps one's own reminder, category and answers when the organizer changes the title", () => {
  const text = after(updated('04'));
  expect(text).toContain('SUMMARY:New');
  for (const own of ['CATEGORIES:Work', 'TRIGGER:-P1D', 'EXDATE:20270125', 'PARTSTAT=DECLINED']) {
    expect(text).toContain(own);
  }
  expect(text).not.toContain('-PT15M');
});

it('brings back no date that was declined or deleted, although the organizer knows of it', () => {
  const deleted = declined.map(line => line.replace('20270111', '20270125'));
  const told = updated('04').replace(
    'END:VCALENDAR',
    [...declined, ...deleted, 'END:VCALENDAR'].join('\r\n'),
  );
  const text = after(withAnswer(told, ['ann@x.org'], 'ACCEPTED'));
  // 11 January stays declined. A second RECURRENCE-ID here would mean that the text for 25 January
  // had got past the person's EXDATE.
  expect(text.match(/PARTSTAT=\w+|RECURRENCE-ID:\d+/g)).toEqual([
    ...['PARTSTAT=ACCEPTED', 'RECURRENCE-ID:20270111', 'PARTSTAT=DECLINED'],
  ]);
});

it('keeps of single dates only the answer when the series goes by another rule, if it still has them', () => {
  const daily = after(updated('04', 'FREQ=DAILY'));
  // Piece 0 is the calendar's head, piece 1 the series, and piece 2 the text that answerAlone made
  // for 11 January.
  const [, , date] = daily.split('BEGIN:VEVENT');
  expect(date).toMatch(/SUMMARY:New[^]*PARTSTAT=DECLINED|PARTSTAT=DECLINED[^]*SUMMARY:New/);
  // With a higher number, what the organizer says of that date next would seem to be older.
  expect(date).not.toContain('SEQUENCE');
  // Weekly from 5 January gives 5, 12 and 19 January. As answerAlone finds no start on 11 January
  // at 09:00, the answer is dropped.
  expect(after(updated('05'))).not.toContain('DECLINED');
});

describe('a date that was moved after the letter about all dates', () => {
  const stamped = (number: number, minute: number, ...lines: string[]) =>
    event(`SEQUENCE:${number}`, `DTSTAMP:20270101T00${minute}00Z`, 'DURATION:PT1H', ann, ...lines);
  const moved = (number: number, minute: number, start = '12T14') =>
    stamped(
      ...([number, minute, 'RECURRENCE-ID:20270111T090000Z'] as const),
      `DTSTART:202701${start}0000Z`,
    );
  const series = (number: number, minute: number, rule = 'FREQ=WEEKLY;COUNT=3') =>
    stamped(number, minute, 'DTSTART:20270104T090000Z', `RRULE:${rule}`);

  // In the first three cases the letter does not name 11 January, and the stored move is kept for
  // its higher number or later stamp. In the last one the letter moves it to 13 January with
  // number 2, but the stored text has number 3 and wins.
  it.each([
    ['is the first that was accepted', calendar(moved(2, 20)), calendar(series(1, 10))],
    ['has only another stamp', calendar(moved(1, 20)), calendar(series(1, 10))],
    [
      'belongs to a series that got another end',
      calendar(series(0, 10, 'FREQ=WEEKLY'), moved(2, 30)),
      calendar(series(1, 20)),
    ],
    [
      'was moved before, too',
      calendar(series(0, 10), moved(3, 30)),
      calendar(series(2, 20), moved(2, 20, '13T10')),
    ],
  ])('stays where it is when it %s', (_, stored, letter) => {
    expect(startsOf(withOwnParts(letter, stored, ['ann@x.org']))).toEqual([
      ...['04T09', '12T14', '18T09'],
    ]);
  });

  it('goes when the whole series is moved later', () => {
    // Number 3 is above the moved date's 2, and the series no longer starts on 11 January at
    // 09:00, so the move to 12 January is dropped.
    const later = series(3, 40).map(line => line.replace('0104T09', '0105T10'));
    const text = withOwnParts(calendar(later), calendar(moved(2, 20)), ['ann@x.org']);
    expect(startsOf(text)).toEqual(['05T10', '12T10', '19T10']);
  });

  it('counts as one of the series also when it is named by its day alone', () => {
    // Only the day is left of the name. If it were not matched with the start at 09:00, 11 January
    // would appear beside 12 January.
    const named = moved(1, 10).map(line =>
      line.replace(/^(RECURRENCE-ID).*/, '$1;VALUE=DATE:20270111'),
    );
    const text = withAnsweredDates(
      calendar(series(1, 20)),
      calendar(named),
      ['ann@x.org'],
      'ACCEPTED',
    );
    expect(startsOf(text)).toEqual(['04T09', '12T14', '18T09']);
  });

  it('takes the place of the former text that names its hour when it is named by its day', () => {
    const named = moved(2, 30, '13T10').map(line =>
      line.replace(/^(RECURRENCE-ID).*/, '$1;VALUE=DATE:20270111'),
    );
    const stored = calendar(series(1, 10), moved(1, 20));
    const text = withAnsweredDates(stored, calendar(named), ['ann@x.org'], 'ACCEPTED');
    expect(startsOf(text)).toEqual(['04T09', '13T10', '18T09']);
  });

  // The stored series starts at 10:00, so the older move of 11 January 09:00 fits none of its
  // dates and must not add a fourth.
  it('comes only once when the series that was moved later was accepted first', () => {
    const later = series(3, 40).map(line => line.replace('0104T09', '0104T10'));
    const text = withAnsweredDates(
      calendar(later),
      calendar(moved(2, 20)),
      ['ann@x.org'],
      'ACCEPTED',
    );
    expect(startsOf(text)).toEqual(['04T10', '11T10', '18T10']);
  });
});

it.each([':20270125T090000Z', ';VALUE=DATE:20270125'])(
  'brings back a deleted date when its new hour is accepted, named by %s',
  name => {
    const moved = event(
      ...[`RECURRENCE-ID${name}`, 'SEQUENCE:1', 'DTSTART:20270126T090000Z', 'DURATION:PT1H'],
      ann,
    );
    const answered = (status: string) =>
      withAnsweredDates(copy, calendar(moved), ['ann@x.org'], status);
    // The copy has a single EXDATE, so its absence means that 25 January is no longer excluded.
    expect(answered('ACCEPTED')).not.toContain('EXDATE');
    expect(answered('DECLINED')).toContain('EXDATE');
  },
);

it('names the dates of an accepted series by their starts, which all programs read', () => {
  const zone = ['BEGIN:VTIMEZONE', 'TZID:Eastern', 'BEGIN:STANDARD', 'DTSTART:16010101T000000'];
  const clocks = ['TZOFFSETFROM:-0500', 'TZOFFSETTO:-0500', 'END:STANDARD', 'END:VTIMEZONE'];
  const dates = (end: string) =>
    calendar(
      [...zone, ...clocks],
      event(
        ...['DTSTART;TZID="Eastern":20270104T090000', 'DTEND;TZID="Eastern":20270104T100000', ann],
        `RDATE;VALUE=PERIOD;TZID="Eastern":20270111T090000/${end}`,
      ),
    );
  const accepted = (end: string) => withAnswer(dates(end), ['ann@x.org'], 'ACCEPTED');
  // The period lasts one hour, like the event itself, so its start says enough.
  expect(accepted('20270111T100000')).toContain('RDATE;TZID=Eastern:20270111T090000\r\n');
  expect(startsOf(accepted('PT1H'))).toEqual(['04T14', '11T14']);
  // One that is longer than the others has to say so.
  expect(accepted('PT2H')).toContain('20270111T090000/PT2H');
});

/**
 * Of 2027-01-04T09:00:00.000Z the slice keeps 04T09. Sorting such texts gives the order in time
 * because the tests stay within one month.
 */
const startsOf = (ics: string) =>
  datesInWindow(parseCalendar(ics), { start: 0, end: Date.parse('2027-02-01') / 1000 })
    .map(({ start }) => new Date(start * 1000).toISOString().slice(8, 13))
    .sort();
