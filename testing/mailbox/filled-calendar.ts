import { Calendar } from '../../app/src/flux/models/calendar';
import { Event } from '../../app/src/flux/models/event';
import { readEvent } from '../../engine/dav/event-row';
import { newClientDatabase } from '../client-database';
import { Random } from './random';

const accountId = 'a';
const CALENDARS = [
  { id: 'work', name: 'Work', color: '#2f7fd1' },
  { id: 'home', name: 'Home', color: '#c2528b' },
  { id: 'team', name: 'Team', color: '#3f9b5f' },
];
const TITLES = [
  ...['Stand-up', 'Design review', 'Call with the nursery', 'Budget', 'Site meeting', 'Lunch'],
  ...['Interview', 'Planning', 'Workshop: rain gardens', 'Dentist', 'Tender is due', 'Training'],
];
const PLACES = ['Room 2', 'Town hall', 'https://meet.jit.si/elm', ''];
/** How often series come back: most every week, one in ten on every working day. */
const RULES = [
  ...['FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR', 'FREQ=WEEKLY', 'FREQ=WEEKLY', 'FREQ=WEEKLY'],
  ...['FREQ=WEEKLY;INTERVAL=2', 'FREQ=WEEKLY;INTERVAL=2', 'FREQ=MONTHLY', 'FREQ=MONTHLY'],
  ...['FREQ=YEARLY', 'FREQ=YEARLY'],
];
/** Ten on each working day; the last ones are a year ahead. */
const A_DAY = 10;
const AHEAD = 365;

/**
 * Puts events into the database of a client that has not started yet, as if the account of
 * `CONFIG_WITH_ACCOUNT` had calendars on a server.
 * @param series how many of them repeat without an end
 */
export function fillCalendars(configDir: string, count: number, series: number): void {
  const random = new Random(count);
  const events = Array.from({ length: count }, (_, index) => {
    const isSeries = index % Math.floor(count / series) === 0;
    const rule = isSeries && RULES[(index / Math.floor(count / series)) % RULES.length];
    const { facts } = readEvent(eventText(index, random, rule || ''));
    const calendarId = random.pick(CALENDARS).id;
    return new Event().fromJSON({ id: `event${index}`, aid: accountId, cid: calendarId, ...facts });
  });
  const database = newClientDatabase(configDir);
  database.persist(...CALENDARS.map(calendar => new Calendar({ ...calendar, accountId })));
  database.persist(...events);
  database.close();
}

function eventText(index: number, random: Random, rule: string): string {
  const date = new Date();
  const workingDays = Math.floor(index / A_DAY);
  date.setDate(date.getDate() + AHEAD - Math.floor(workingDays / 5) * 7 - (workingDays % 5));
  date.setHours(random.between(8, 17), random.pick([0, 30]), 0, 0);
  const stamp = date.toISOString().replace(/[-:]|\.\d+/g, '');
  const isAllDay = random.chance(0.05);
  const times = isAllDay
    ? [`DTSTART;VALUE=DATE:${stamp.slice(0, 8)}`, `DURATION:P${random.between(1, 4)}D`]
    : [`DTSTART:${stamp}`, `DURATION:PT${random.pick([30, 45, 60, 90])}M`];
  return [
    ...['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:-//Example//Calendar//EN', 'BEGIN:VEVENT'],
    ...[`UID:event${index}`, 'DTSTAMP:20260101T000000Z', `SUMMARY:${random.pick(TITLES)}`],
    ...[`LOCATION:${random.pick(PLACES)}`, `DESCRIPTION:${'What we talk about. '.repeat(10)}`],
    ...[...times, ...(rule ? [`RRULE:${rule}`] : []), 'ORGANIZER:mailto:maya@example.org'],
    ...['ATTENDEE;CN=Maya;PARTSTAT=ACCEPTED:mailto:maya@example.org'],
    ...['ATTENDEE;CN=Ann;PARTSTAT=ACCEPTED:mailto:ann@example.com'],
    ...['END:VEVENT', 'END:VCALENDAR', ''],
  ].join('\r\n');
}
