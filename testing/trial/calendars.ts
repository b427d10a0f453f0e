import type { DavServer } from '../dav-server';
import { circles, type Person } from '../mailbox/people';
import { trialAccounts } from './accounts';

/** What happens at a time of day. */
interface Appointment {
  readonly title: string;
  /** Counted from the Monday of this week. */
  readonly day: number;
  /** Such as "9:30". */
  readonly at: string;
  readonly minutes: number;
  /** Further lines of the event. */
  readonly more?: readonly string[];
}

/** What takes whole days. */
interface Absence {
  readonly title: string;
  readonly day: number;
  readonly days: number;
}

type Plan = Appointment | Absence;

const WEEKLY = 'RRULE:FREQ=WEEKLY';

const STUDIO: readonly Plan[] = [
  {
    title: 'Stand-up',
    day: -28,
    at: '9:00',
    minutes: 15,
    more: [`${WEEKLY};BYDAY=MO,TU,WE,TH,FR`],
  },
  { title: 'Monday round', day: -21, at: '9:30', minutes: 60, more: [WEEKLY, 'LOCATION:Room 2'] },
  { title: 'Site meeting', day: 1, at: '10:00', minutes: 90, more: ['LOCATION:Hale Street 14'] },
  { title: 'Planting plan', day: 1, at: '10:30', minutes: 60 },
  { title: 'Call with the nursery', day: 1, at: '11:00', minutes: 30 },
  { title: 'Budget', day: 2, at: '14:00', minutes: 120, more: ['STATUS:TENTATIVE'] },
  {
    title: 'Design review',
    day: 2,
    at: '14:30',
    minutes: 60,
    more: ['LOCATION:https://meet.jit.si/elm'],
  },
  { title: 'Lunch with Tom', day: 3, at: '12:30', minutes: 60, more: ['LOCATION:Café Linden'] },
  {
    title: 'Workshop: rain gardens',
    day: 3,
    at: '13:45',
    minutes: 165,
    more: ['LOCATION:Town hall'],
  },
  { title: 'Tender is due', day: 4, at: '16:00', minutes: 30 },
  { title: 'Model evening', day: 4, at: '17:00', minutes: 120, more: ['STATUS:CANCELLED'] },
  { title: 'Garden fair', day: 9, days: 3 },
];
const ABSENCES: readonly Plan[] = [
  { title: 'Jonas on holiday', day: -1, days: 5 },
  { title: 'Ines in Lyon', day: 1, days: 2 },
  { title: 'Office closed', day: 11, days: 1 },
];
const HOME: readonly Plan[] = [
  { title: 'Choir', day: -14, at: '19:00', minutes: 90, more: [WEEKLY, 'LOCATION:St. Mary'] },
  {
    title: 'Swimming with Lena',
    day: -11,
    at: '16:30',
    minutes: 60,
    more: [`${WEEKLY};INTERVAL=2`],
  },
  { title: 'Dentist', day: 2, at: '8:30', minutes: 45 },
  { title: 'Night train to Vienna', day: 4, at: '21:30', minutes: 600 },
  { title: 'Museum', day: 5, at: '13:00', minutes: 150 },
  { title: 'Dinner at Hale Street', day: 6, at: '18:30', minutes: 120 },
  { title: "Lena's birthday", day: 8, days: 1 },
];

/** Calendars, a list of tasks and an address book for each account of the trial. */
export async function fillCalendars(server: DavServer): Promise<void> {
  const [home, work] = trialAccounts.map(({ email }) => email) as [string, string];
  const addCalendar = (
    email: string,
    path: string,
    name: string,
    color: string,
    plans: readonly Plan[],
  ) =>
    server.give(email, path, { kind: 'calendar', name, color, objects: objectsOf(plans, event) });
  await addCalendar(home, 'personal', 'Home', '#c2528b', HOME);
  await addCalendar(work, 'personal', 'Studio', '#2f7fd1', STUDIO);
  await addCalendar(work, 'absences', 'Absences', '#7a7f87', ABSENCES);
  for (const [email, tasks, people] of [
    [home, ['Bread', 'Water plants'], circles.friend],
    [work, ['Order gravel', 'Send the plan'], circles.colleague],
  ] as const) {
    const objects = objectsOf(tasks, todo);
    await server.give(email, 'tasks', { kind: 'tasks', name: 'Tasks', objects });
    await server.give(email, 'friends', {
      kind: 'contacts',
      name: 'People',
      objects: objectsOf(people, card),
    });
  }
}

const objectsOf = <Item>(items: readonly Item[], write: (item: Item, index: number) => string) =>
  Object.fromEntries(items.map((item, index) => [`${index}.ics`, write(item, index)]));

function event(plan: Plan, index: number): string {
  const { title, day } = plan;
  const times =
    'days' in plan
      ? [`DTSTART;VALUE=DATE:${clock(day).slice(0, 8)}`, `DURATION:P${plan.days}D`]
      : [`DTSTART;TZID=${zone}:${clock(day, plan.at)}`, `DURATION:PT${plan.minutes}M`];
  const more = 'more' in plan ? (plan.more ?? []) : [];
  return inCalendar('VEVENT', [`UID:${title}-${index}`, `SUMMARY:${title}`, ...times, ...more]);
}

const zone = Intl.DateTimeFormat().resolvedOptions().timeZone;

/** What a clock on the wall shows then. */
function clock(day: number, at = '0:00'): string {
  const [hour, minute] = at.split(':').map(Number);
  const now = new Date();
  const daysSinceMonday = (now.getDay() + 6) % 7;
  const date = now.getDate() - daysSinceMonday + day;
  // Its UTC fields are those of the clock, whatever the zone.
  return stamp(new Date(Date.UTC(now.getFullYear(), now.getMonth(), date, hour, minute))).slice(
    0,
    -1,
  );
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
