import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Event } from '../flux/models/event';
import { parseCalendar } from '../icalendar/calendar-text';
import { datesInWindow } from '../icalendar/event-dates';
import { editedDate, editedEvent, endedSeries, type EventForm, storedFields } from './event-form';
import type { EventOccurrence } from './occurrences';

beforeEach(() => vi.stubEnv('TZ', 'Europe/Berlin'));
afterEach(() => vi.unstubAllEnvs());

const at = (text: string) => Date.parse(text) / 1000;
const calendar = (...lines: string[]) =>
  ['BEGIN:VCALENDAR', 'VERSION:2.0', ...lines, 'END:VCALENDAR'].join('\r\n');
const event = (...lines: string[]) => ['BEGIN:VEVENT', 'UID:1', ...lines, 'END:VEVENT'];
const BERLIN = ';TZID=Europe/Berlin:';

/** As another program has written it. The second date is moved, the third taken out. */
const choir = calendar(
  ...event(
    ...['SUMMARY:Choir', `DTSTART${BERLIN}20240304T190000`, 'DURATION:PT1H30M', 'X-HALL:big'],
    'RRULE:FREQ=WEEKLY;INTERVAL=2;UNTIL=20240610T170000Z',
    `EXDATE${BERLIN}20240401T190000`,
    ...['DESCRIPTION:<p>Bring <b>water</b></p>', 'ATTENDEE;CUTYPE=ROOM;ROLE=CHAIR:mailto:a@b.org'],
    ...['BEGIN:VALARM', 'ACTION:AUDIO', 'TRIGGER:-PT20M', 'END:VALARM'],
  ),
  ...event(
    ...['SUMMARY:Choir in church', `RECURRENCE-ID${BERLIN}20240318T190000`],
    ...[`DTSTART${BERLIN}20240319T200000`, `DTEND${BERLIN}20240319T213000`],
  ),
);
const lunch = calendar(
  ...event('SUMMARY:Lunch', 'DTSTART:20240304T110000Z', 'DTEND:20240304T120000Z'),
);
const fair = calendar(
  ...event('SUMMARY:Fair', 'DTSTART;VALUE=DATE:20240304', 'DTEND;VALUE=DATE:20240305'),
);

/** What the editor shows of the first date. */
function formOf(ics: string): EventForm {
  const [date] = datesInWindow(parseCalendar(ics), { start: 0, end: at('2024-03-05') });
  const { start, end, isAllDay: allDay, component } = date!;
  const title = String(component.getFirstPropertyValue('summary'));
  return {
    ...{ title, location: '', notes: 'Bring water', start, end, allDay },
    attendees: [{ email: 'a@b.org', name: '', partstat: 'NEEDS-ACTION' }],
    ...storedFields(new Event({ ics }), {} as EventOccurrence, 'Europe/Berlin'),
  };
}

/** The lines that are gone and those that are new, without the stamps that each change leaves. */
function difference(before: string, after: string): string[] {
  const [old, current] = [before, after].map(text =>
    text
      .replace(/\r\n /g, '')
      .split('\r\n')
      .filter(line => line && !/^(DTSTAMP|SEQUENCE)/.test(line)),
  ) as [string[], string[]];
  const without = (lines: string[], others: string[]) =>
    lines.filter(line => !others.includes(line));
  return [
    ...without(old, current).map(line => `- ${line}`),
    ...without(current, old).map(line => `+ ${line}`),
  ];
}

const starts = (ics: string) =>
  datesInWindow(parseCalendar(ics), { start: at('2024-03-01'), end: at('2024-12-31') }).map(
    ({ start }) => new Date(start * 1000).toISOString().slice(5, 16),
  );

describe('an edited event', () => {
  it.each<[string, string, Partial<EventForm>, string[]]>([
    ['a title', choir, { title: 'Singing' }, ['- SUMMARY:Choir', '+ SUMMARY:Singing']],
    ['no title', lunch, { title: '' }, ['- SUMMARY:Lunch', '+ SUMMARY:New Event']],
    [
      'notes',
      choir,
      { notes: 'Bring\ntea' },
      ['- DESCRIPTION:<p>Bring <b>water</b></p>', '+ DESCRIPTION:Bring\\ntea'],
    ],
    [
      'another guest',
      choir,
      {
        attendees: [
          { email: 'a@b.org', name: '', partstat: 'NEEDS-ACTION' },
          { email: 'c@d.org', name: 'Cy', partstat: 'NEEDS-ACTION' },
        ],
      },
      ['+ ATTENDEE;CN=Cy;PARTSTAT=NEEDS-ACTION;ROLE=REQ-PARTICIPANT;RSVP=TRUE:mailto:c@d.org'],
    ],
    ['availability', lunch, { showAs: 'free' }, ['+ TRANSP:TRANSPARENT', '+ STATUS:CONFIRMED']],
    [
      'a rule',
      choir,
      { repeat: 'daily' },
      ['- RRULE:FREQ=WEEKLY;INTERVAL=2;UNTIL=20240610T170000Z', '+ RRULE:FREQ=DAILY'],
    ],
  ])('has %s, and keeps all else', (_, ics, changes, lines) => {
    const form = formOf(ics);
    expect(difference(ics, editedEvent(ics, form, { ...form, ...changes }))).toEqual(lines);
  });

  it('keeps its time of day in summer when it begins to repeat', () => {
    const form = formOf(lunch);
    const weekly = editedEvent(lunch, form, { ...form, repeat: 'weekly' });
    expect(weekly).toContain(`DTSTART${BERLIN}20240304T120000`);
    expect(starts(weekly).slice(3, 5)).toEqual(['03-25T11:00', '04-01T10:00']);
  });

  it('can take whole days, and times again', () => {
    const form = formOf(fair);
    expect(editedEvent(fair, form, { ...form, end: at('2024-03-05T23:00Z') })).toContain(
      'DTEND;VALUE=DATE:20240306',
    );
    const timed = { allDay: false, start: at('2024-03-04T08:00Z'), end: at('2024-03-04T09:00Z') };
    expect(editedEvent(fair, form, { ...form, ...timed })).toContain(
      `DTSTART${BERLIN}20240304T090000`,
    );
  });
});

it.each([
  ['an event', editedEvent],
  [
    'a date',
    (...[ics, before, after]: Parameters<typeof editedEvent>) =>
      editedDate(ics, before.start, before, after),
  ],
])('keeps who was invited to %s meanwhile, and what guests have answered', (_, edited) => {
  const guest = (name: string) => ({ email: `${name}@b.org`, name: '', partstat: 'NEEDS-ACTION' });
  const meeting = (...people: string[]) =>
    calendar(...event('DTSTART:20240304T110000Z', 'RRULE:FREQ=DAILY', ...people));
  const before = { ...formOf(meeting()), attendees: ['ann', 'ben'].map(guest) };
  const after = { ...before, attendees: ['ann', 'dan'].map(guest) };
  const now = meeting(
    ...['ATTENDEE;PARTSTAT=ACCEPTED:mailto:ann@b.org', 'ATTENDEE:mailto:ben@b.org'],
    'ATTENDEE:mailto:cy@b.org',
  );
  const people = edited(now, before, after)
    .split('BEGIN:VEVENT')
    .at(-1)!
    .match(/ATTENDEE.*/g);
  expect(people).toEqual([
    ...['ATTENDEE;PARTSTAT=ACCEPTED:mailto:ann@b.org', 'ATTENDEE:mailto:cy@b.org'],
    expect.stringContaining('dan@b'),
  ]);
});

it('leaves no formatted copy of notes that were changed', () => {
  const formatted = calendar(
    ...event(
      ...[
        'SUMMARY:Lunch',
        'DTSTART:20240304T110000Z',
        'DTEND:20240304T120000Z',
        'RRULE:FREQ=DAILY',
      ],
      'DESCRIPTION;LANGUAGE=en;ALTREP="data:text/html,old%20words":old words',
      'X-ALT-DESC;FMTTYPE=text/html:<p>old words</p>',
    ),
  );
  const form = formOf(formatted);
  const edited = { ...form, notes: 'new words' };
  expect(difference(formatted, editedEvent(formatted, form, edited))).toEqual([
    '- DESCRIPTION;LANGUAGE=en;ALTREP="data:text/html,old%20words":old words',
    '- X-ALT-DESC;FMTTYPE=text/html:<p>old words</p>',
    '+ DESCRIPTION;LANGUAGE=en:new words',
  ]);
  const ofOneDate = editedDate(formatted, form.start, form, edited);
  expect(ofOneDate.match(/old words<|old%20words/g)).toHaveLength(2);
});

describe('all dates of a series', () => {
  const edited = (changes: Partial<EventForm>) => {
    const form = formOf(choir);
    return editedEvent(choir, form, { ...form, ...changes });
  };
  const before = ['03-04T18:00', '04-15T17:00', '04-29T17:00', '05-13T17:00', '05-27T17:00'];

  it.each<[string, Partial<EventForm>, string[]]>([
    [
      'an hour later',
      { start: at('2024-03-04T19:00Z'), end: at('2024-03-04T20:30Z') },
      ['03-04T19:00', '04-15T18:00', '04-29T18:00', '05-13T18:00', '05-27T18:00', '06-10T18:00'],
    ],
    [
      'on whole days',
      { allDay: true, start: at('2024-03-03T23:00Z'), end: at('2024-03-04T23:00Z') },
      ['03-03T23:00', '04-14T22:00', '04-28T22:00', '05-12T22:00', '05-26T22:00', '06-09T22:00'],
    ],
    [
      'by the clocks of a place without summer time',
      { timezone: 'Asia/Tokyo' },
      ['03-04T18:00', '04-15T18:00', '04-29T18:00', '05-13T18:00', '05-27T18:00', '06-10T18:00'],
    ],
    ['as they were', { title: 'Singing' }, [...before, '06-10T17:00']],
  ])('take place %s, without those that were changed or taken out', (_, changes, expected) => {
    // The changed date stands last.
    expect(starts(edited(changes))).toEqual([...expected, '03-19T19:00']);
  });
});

it.each(['America/New_York', 'Europe/Berlin', 'Asia/Kolkata', 'Pacific/Auckland'])(
  'gives all dates the time that one of them got, through the changes of clocks in %s',
  zone => {
    vi.stubEnv('TZ', zone);
    const series = calendar(
      ...event(
        ...['SUMMARY:Run', `DTSTART;TZID=${zone}:20240301T090000`, 'DURATION:PT1H'],
        ...['RRULE:FREQ=DAILY;COUNT=50', `EXDATE;TZID=${zone}:20240415T090000`],
      ),
    );
    const local = (text: string) => new Date(text).getTime() / 1000;
    const form = formOf(series);
    const [before, start] = [local('2024-04-10T09:00'), local('2024-04-10T10:30')];
    const shown = { ...form, start: before, end: before + 3600 };
    const later = editedEvent(series, shown, { ...shown, start, end: start + 3600 });
    const days = { allDay: true, start: local('2024-04-10'), end: local('2024-04-11') };
    const clocks = (ics: string) =>
      datesInWindow(parseCalendar(ics), { start: 0, end: local('2025-01-01') }).map(date =>
        new Date(date.start * 1000).toTimeString().slice(0, 5),
      );
    expect(clocks(later)).toEqual(Array(49).fill('10:30'));
    expect(clocks(editedEvent(series, shown, { ...shown, ...days }))).toEqual(
      Array(49).fill('00:00'),
    );
  },
);

describe('a single date of a series', () => {
  it('takes all that was changed, and leaves the others alone', () => {
    const form = formOf(choir);
    const changes = { title: 'Concert', alert: '1day', showAs: 'free', timezone: 'Asia/Tokyo' };
    const edited = editedDate(choir, form.start, form, { ...form, ...changes } as EventForm);
    const [ownText] = difference(choir, edited).join(' ').split(' + BEGIN:VTIMEZONE');
    expect(ownText!.split(' + ')).toEqual([
      ...['+ SUMMARY:Concert', 'DTSTART;TZID=Asia/Tokyo:20240305T030000'],
      ...['RECURRENCE-ID:20240304T180000Z', 'DTEND;TZID=Asia/Tokyo:20240305T043000'],
      ...['TRANSP:TRANSPARENT', 'STATUS:CONFIRMED'],
      ...['ACTION:DISPLAY', 'DESCRIPTION:Concert', 'TRIGGER:-P1D'],
    ]);
    expect(starts(edited)).toHaveLength(starts(choir).length);
  });

  it('shows its own alert and zone', () => {
    const form = formOf(choir);
    const edited = editedDate(choir, form.start, form, { ...form, alert: '1day' });
    const stored = new Event({ ics: edited });
    const fields = (recurrenceIdStart?: number) =>
      storedFields(stored, { recurrenceIdStart } as EventOccurrence, 'Europe/Berlin').alert;
    expect([fields(form.start), fields()]).toEqual(['1day', 'other']);
  });
});

describe('a series that ends with one of its dates', () => {
  it.each<[string, string, string[]]>([
    ['a later one', '2024-04-15T17:00Z', ['03-04T18:00', '04-15T17:00', '03-19T19:00']],
    // Its second date has a text of its own.
    ['its first one', '2024-03-04T18:00Z', ['03-04T18:00']],
  ])('has in %s alone what else was changed', (_, date, expected) => {
    const form = { ...formOf(choir), start: at(date), end: at(date) + 5400 };
    const ended = (changes: Partial<EventForm>) =>
      endedSeries(choir, form.start, form, { ...form, repeat: 'none', ...changes });
    expect(starts(ended({}))).toEqual(expected);
    const renamed = ended({ title: 'Farewell' });
    expect(starts(renamed).sort()).toEqual([...expected].sort());
    expect(renamed.match(/SUMMARY:Farewell/g)).toHaveLength(1);
  });
});

it('changes all dates, and a single one in what it has like the others', () => {
  const weekly = calendar(
    ...event(
      ...['SUMMARY:Round', `DTSTART${BERLIN}20240304T120000`, `DTEND${BERLIN}20240304T130000`],
      'RRULE:FREQ=WEEKLY;COUNT=3',
    ),
  );
  const form = { ...formOf(weekly), notes: '', attendees: [] };
  const second = { ...form, start: at('2024-03-11T11:00Z'), end: at('2024-03-11T12:00Z') };
  const date = { ...second, title: 'Round with Ada', alert: '1day' };
  const touched = editedDate(weekly, second.start, second, date);
  const changes = { notes: 'Bring tea', alert: '1hour', showAs: 'free' } as const;
  const days = { allDay: true, start: at('2024-03-03T23:00Z'), end: at('2024-03-04T23:00Z') };
  const all = editedEvent(touched, form, { ...form, ...changes, ...days });
  const [series, alone] = all.split('BEGIN:VEVENT').slice(1);
  expect(series).toContain('TRIGGER:-PT1H');
  expect(alone).toMatch(/SUMMARY:Round with Ada\r\n[^]*TRIGGER:-P1D/);
  for (const text of [series, alone]) {
    expect(text).toMatch(/DESCRIPTION:Bring tea\r\n[^]*TRANSP:TRANSPARENT/);
  }
  expect(starts(all).sort()).toEqual(['03-03T23:00', '03-10T23:00', '03-17T23:00']);
  const wholeDay = { ...form, ...days };
  const timed = editedEvent(all, wholeDay, { ...form, timezone: 'Asia/Tokyo' });
  expect(starts(timed).sort()).toEqual(['03-04T11:00', '03-11T11:00', '03-18T11:00']);
  expect(timed.match(/DTSTART;TZID=Asia\/Tokyo/g)).toHaveLength(2);
});
