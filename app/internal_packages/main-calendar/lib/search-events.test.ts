/*
 * Checks how the time of a found event is worded and that the search reaches far into the past.
 * The wording tests freeze the clock, since the current year can decide whether a year is named.
 * The search test runs on a test database, with the needed source modules standing in for
 * 'quenby-exports'.
 */
import type { EventOccurrence } from 'quenby-exports';
import { afterEach, expect, it, vi } from 'vitest';
import { installHubForAccounts } from '../../../../testing/client-hub';
import { ModelDatabase } from '../../../../testing/model-database';
import { Event } from '../../../src/flux/models/event';

let database: ModelDatabase;
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/calendar/occurrences')),
  ...(await import('../../../src/calendar/organizers-copies')),
  ...(await import('../../../src/flux/models/calendar')),
  ...(await import('../../../src/flux/models/event')),
  DateUtils: await import('../../../src/date-utils'),
  // A getter, so that the database is looked up at each use: the test assigns it long after this
  // object was made.
  get DatabaseStore() {
    return database;
  },
}));
const { searchEvents, timeOfSuggestion } = await import('./search-events');

vi.stubGlobal('AppEnv', { config: { get: () => false } });

afterEach(() => vi.useRealTimers());

/**
 * Local time in unix seconds. Months count from 0, so 4 is May.
 */
const at = (day: number, hour: number) => new Date(2024, 4, day, hour).getTime() / 1000;

it.each([
  ['was on one day', at(6, 9), at(6, 10), 'Mon, May 6, 2024 · 9:00 AM - 10:00 AM'],
  ['went on after midnight', at(6, 22), at(7, 1), 'May 6, 10:00 PM - Tue, May 7, 2024 1:00 AM'],
])('names the year of what %s long ago', (_, start, end, expected) => {
  vi.useFakeTimers({ now: new Date(2027, 0, 1) });
  expect(timeOfSuggestion({ start, end, isAllDay: false } as EventOccurrence)).toBe(expected);
});

// The end of a whole-day event is the midnight after it: May 6 to May 9, 0:00, is told as ending
// on May 8.
it.each([
  ['ends the same day', at(6, 9), at(6, 10), false, 'Mon, May 6 · 9:00 AM - 10:00 AM'],
  ['ends after midnight', at(6, 22), at(7, 1), false, 'May 6, 10:00 PM - May 7, 1:00 AM'],
  ['takes a day', at(6, 0), at(7, 0), true, 'Mon, May 6, 2024'],
  ['takes three days', at(6, 0), at(9, 0), true, 'May 6 - May 8, 2024'],
])('tells when an event takes place that %s', (_, start, end, isAllDay, expected) => {
  vi.useFakeTimers({ now: new Date(2024, 0, 1) });
  expect(timeOfSuggestion({ start, end, isAllDay } as EventOccurrence)).toBe(expected);
});

it('finds what took place many years ago', async () => {
  installHubForAccounts([]);
  database = new ModelDatabase();
  // Some days short of 11 years, so the rounds of 2 and 5 years miss it and the one of 15 finds
  // it.
  const start = Math.floor(Date.now() / 1000) - 11 * 365 * 86_400;
  const stamp = new Date(start * 1000).toISOString().replace(/[-:]|\.\d+/g, '');
  const lines = [`DTSTART:${stamp}`, 'SUMMARY:Trip to Lisbon'];
  const ics = ['BEGIN:VCALENDAR', 'BEGIN:VEVENT', ...lines, 'END:VEVENT', 'END:VCALENDAR'];
  const span = { recurrenceStart: start, recurrenceEnd: start };
  database.persist(new Event({ id: 'trip', icsuid: 'trip', ics: ics.join('\r\n'), ...span }));
  // The words go into the search table by hand, under the id of the event.
  const addWords = "INSERT INTO EventSearch VALUES ('trip', 'Trip to Lisbon', '', '', '')";
  database.sqlite.exec(addWords);
  expect(await searchEvents('lisbon')).toMatchObject([{ start, title: 'Trip to Lisbon' }]);
  database.close();
});
