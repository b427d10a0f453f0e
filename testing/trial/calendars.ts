import type { DavServer } from '../dav-server';
import { circles, type Person } from '../mailbox/people';
import { trialAccounts } from './accounts';

const DAY = 86_400_000;

/** A calendar, a list of tasks and an address book for each account of the trial. */
export async function fillCalendars(server: DavServer): Promise<void> {
  for (const { email, life } of trialAccounts) {
    const isWork = life === 'work';
    await server.give(email, 'personal', {
      ...{ kind: 'calendar', name: isWork ? 'Studio' : 'Home' },
      objects: objectsOf(isWork ? WORK : HOME, event),
    });
    await server.give(email, 'tasks', {
      ...{ kind: 'tasks', name: 'Tasks' },
      objects: objectsOf(
        isWork ? ['Order gravel', 'Send the plan'] : ['Bread', 'Water plants'],
        todo,
      ),
    });
    await server.give(email, 'friends', {
      ...{ kind: 'contacts', name: 'People' },
      objects: objectsOf(isWork ? circles.colleague : circles.friend, card),
    });
  }
}

/** Title, day of the week counted from today, hour, and how it repeats. */
type Plan = readonly [title: string, day: number, hour: number, rule?: string];

const HOME: readonly Plan[] = [
  ['Choir', -12, 19, 'FREQ=WEEKLY'],
  ['Swimming with Lena', -3, 16, 'FREQ=WEEKLY;INTERVAL=2'],
  ["Dentist's", 2, 9],
  ['Dinner at Hale Street', 4, 19],
];
const WORK: readonly Plan[] = [
  ['Monday round', -20, 9, 'FREQ=WEEKLY;BYDAY=MO'],
  ['Site meeting', 1, 11],
  ['Planting plan', 1, 11],
  ['Model evening', 5, 17],
];

const objectsOf = <Item>(items: readonly Item[], write: (item: Item, index: number) => string) =>
  Object.fromEntries(items.map((item, index) => [`${index}.ics`, write(item, index)]));

function event([title, day, hour, rule]: Plan, index: number): string {
  const start = new Date(Math.floor(Date.now() / DAY) * DAY + day * DAY + hour * 3_600_000);
  return inCalendar('VEVENT', [
    ...[`UID:event-${index}`, `SUMMARY:${title}`, `DTSTART:${stamp(start)}`, 'DURATION:PT90M'],
    ...(rule ? [`RRULE:${rule}`] : []),
  ]);
}

const todo = (title: string, index: number) =>
  inCalendar('VTODO', [`UID:task-${index}`, `SUMMARY:${title}`]);

const card = ({ name, email }: Person) =>
  lines('VCARD', ['VERSION:3.0', `UID:${email}`, `FN:${name}`, `EMAIL:${email}`]);

const inCalendar = (kind: string, content: readonly string[]) =>
  lines('VCALENDAR', [
    ...['VERSION:2.0', 'PRODID:-//Example//Calendar//EN', `BEGIN:${kind}`],
    ...[`DTSTAMP:${stamp(new Date())}`, ...content, `END:${kind}`],
  ]);

const lines = (kind: string, content: readonly string[]) =>
  [`BEGIN:${kind}`, ...content, `END:${kind}`, ''].join('\r\n');

const stamp = (date: Date) => date.toISOString().replace(/[-:]|\.\d+/g, '');
