/*
 * Fills a calendar server with calendars, task lists and address books for two accounts, with
 * dates counted from the current week so that the data never grows old. Tables describe the plans
 * and tasks, small writers turn each entry into the text of one object, and these are handed over
 * collection by collection. Some tables call the date and line helpers while the module loads, so
 * those helpers must stay hoisted function declarations. Times of tasks are therefore fixed at
 * loading, those of plans only when the calendars are filled.
 */
import type { DavServer } from '../dav-server';
import { circles, stranger, type Person } from '../mailbox/people';
import { Random } from '../mailbox/random';
import { trialAccounts } from './accounts';

/** What happens at a time of day. */
interface Appointment {
  readonly title: string;
  /** Counted from the Monday of this week. */
  readonly day: number;
  /** Such as "9:30". */
  readonly at: string;
  /**
   * May run past midnight: 600 minutes from 21:30 end at 7:30 the next morning.
   */
  readonly minutes: number;
  /** Further lines of the event. */
  readonly more?: readonly string[];
}

/** What takes whole days. */
interface Absence {
  readonly title: string;
  /**
   * Counted like that of an appointment; -1 is the Sunday before this week.
   */
  readonly day: number;
  /**
   * Includes the first day: from day -1, 5 days last through day 3, a Thursday.
   */
  readonly days: number;
}

/**
 * The property `days` tells the two apart, so an appointment must never get one.
 */
type Plan = Appointment | Absence;

/**
 * Without BYDAY it repeats on the weekday of the start. Entries append further parts after a
 * semicolon.
 */
const WEEKLY = 'RRULE:FREQ=WEEKLY';

/**
 * Some overlap on purpose of layout: on day 1 three run at once from 11:00 to 11:30, and on day 2
 * the review from 14:30 lies within the budget meeting from 14:00 to 16:00. Series start weeks
 * back, so that they have past occurrences too.
 */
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
/**
 * Swimming starts on day -11 and comes every second week, so its next occurrence is day 3, the
 * Thursday of this week.
 */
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

interface Task {
  readonly title: string;
  /** Further lines of the task. */
  readonly more?: readonly string[];
}

const ERRANDS: readonly Task[] = [{ title: 'Bread' }, { title: 'Stamps' }, { title: 'Lamp oil' }];
/** As telephones write them. */
const HOUSEHOLD: readonly Task[] = [
  { title: 'Water plants' },
  {
    title: 'Put the bins out',
    more: [
      ...[`DUE:${utc(1, 18)}`, `DTSTART:${utc(1, 18)}`, `${WEEKLY};INTERVAL=1`, 'BEGIN:VALARM'],
      ...['ACTION:DISPLAY', 'DESCRIPTION:Bins', `TRIGGER;VALUE=DATE-TIME:${utc(1, 17)}`],
      'END:VALARM',
    ],
  },
  { title: 'Renew the passport', more: [`DUE;VALUE=DATE:${clock(10).slice(0, 8)}`] },
  {
    title: 'Call the chimney sweep',
    more: ['STATUS:COMPLETED', `COMPLETED:${utc(-3, 9)}`, 'PERCENT-COMPLETE:100'],
  },
];
const OFFICE: readonly Task[] = [{ title: 'Order gravel' }, { title: 'Send the plan' }];

/** What telephones and older programs leave in an address book. */
const ODD_CARDS: readonly string[] = [
  lines('VCARD', [
    ...['VERSION:3.0', 'UID:agnes', 'N:Amsel;Agnes;;;', 'FN:Agnes Amsel'],
    ...['item1.EMAIL;type=INTERNET:agnes@amsel.example', 'item1.X-ABLabel:Club'],
    ...[
      'item2.TEL:+43 1 555 0142',
      'item2.X-ABLabel:Boat',
      'ORG:Harbour School',
      'ORG:Sailing club',
    ],
    ...['NOTE:Travels by train only', 'NOTE:Allergic to nuts'],
  ]),
  lines('VCARD', [
    'VERSION:3.0',
    'UID:berta',
    'N:Brook;Berta;;;',
    'FN:Berta Brook',
    'TEL:555 0117',
  ]),
];

/** Calendars, lists of tasks and address books for the accounts of the trial. */
export async function fillCalendars(server: DavServer): Promise<void> {
  // Relies on the order of the trial accounts: the private one first, then that for work.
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
  const addTasks = (email: string, path: string, name: string, tasks: readonly Task[]) =>
    server.give(email, path, { kind: 'tasks', name, objects: objectsOf(tasks, todo) });
  await addTasks(home, 'tasks', 'Tasks', HOUSEHOLD);
  await addTasks(home, 'errands', 'Errands', ERRANDS);
  await addTasks(work, 'tasks', 'Tasks', OFFICE);
  const addPeople = (email: string, path: string, name: string, cards: readonly string[]) =>
    server.give(email, path, { kind: 'contacts', name, objects: objectsOf(cards, text => text) });
  await addPeople(home, 'friends', 'People', circles.friend.map(card));
  // Makes 303 cards: the two odd ones, 300 members and the group.
  await addPeople(home, 'club', 'Club', [...ODD_CARDS, ...clubMembers(300)]);
  await addPeople(work, 'friends', 'People', circles.colleague.map(card));
}

/** Their cards, and that of the group "Members". */
function clubMembers(count: number): string[] {
  const random = new Random(300);
  const members = new Map<string, Person>();
  // The map is keyed by address, so a stranger with a known address replaces the earlier one and
  // doesn't count. The loop ends only when there are enough different addresses, which keeps the
  // UIDs of the cards unique.
  while (members.size < count) {
    const person = stranger(random);
    members.set(person.email, person);
  }
  // A member is named by its UID, and `card` uses the address as UID. Both must change together,
  // or the group would point to nobody.
  const group = lines('VCARD', [
    ...['VERSION:3.0', 'UID:members', 'N:Members;;;;', 'FN:Members'],
    'X-ADDRESSBOOKSERVER-KIND:group',
    ...[...members.keys()].map(uid => `X-ADDRESSBOOKSERVER-MEMBER:urn:uuid:${uid}`),
  ]);
  return [...[...members.values()].map(card), group];
}

/**
 * The position in the list names the object, so a name is unique within its collection only.
 */
const objectsOf = <Item>(items: readonly Item[], write: (item: Item, index: number) => string) =>
  Object.fromEntries(items.map((item, index) => [`${index}.ics`, write(item, index)]));

/**
 * The position is part of the UID, which keeps plans of the same title apart within a calendar:
 * the dentist, third in its list, gets "Dentist-2".
 */
function event(plan: Plan, index: number): string {
  const { title, day } = plan;
  // An absence gets a bare date, the first eight characters of the stamp, and thus belongs to no
  // time zone. An appointment gets the wall clock's time together with the zone of this machine.
  const times =
    'days' in plan
      ? [`DTSTART;VALUE=DATE:${clock(day).slice(0, 8)}`, `DURATION:P${plan.days}D`]
      : [`DTSTART;TZID=${zone}:${clock(day, plan.at)}`, `DURATION:PT${plan.minutes}M`];
  const more = 'more' in plan ? (plan.more ?? []) : [];
  return inCalendar('VEVENT', [`UID:${title}-${index}`, `SUMMARY:${title}`, ...times, ...more]);
}

/**
 * Set after the tables above have been built, so nothing that they call while loading may use it.
 */
const zone = Intl.DateTimeFormat().resolvedOptions().timeZone;

/** A full hour in Greenwich, counted as the plans are. */
function utc(day: number, hour: number): string {
  // The hour is not converted: 18 gives 180000Z. Only the choice of the day depends on the local
  // calendar.
  return `${clock(day, `${hour}:00`)}Z`;
}

/** What a clock on the wall shows then. */
function clock(day: number, at = '0:00'): string {
  const [hour, minute] = at.split(':').map(Number);
  const now = new Date();
  // `getDay` counts from Sunday as 0. The shift makes Monday 0 and Sunday 6, so a Sunday still
  // belongs to the week that began six days earlier.
  const daysSinceMonday = (now.getDay() + 6) % 7;
  // May be zero, negative or beyond the month's end, which `Date.UTC` carries over. On a Wednesday
  // the 2nd, day 0 gives 2 - 2 + 0 = 0, the last day of the month before.
  const date = now.getDate() - daysSinceMonday + day;
  // Its UTC fields are those of the clock, whatever the zone.
  return stamp(new Date(Date.UTC(now.getFullYear(), now.getMonth(), date, hour, minute))).slice(
    0,
    -1,
  );
}

const todo = ({ title, more = [] }: Task, index: number) =>
  inCalendar('VTODO', [`UID:${title}-${index}`, `SUMMARY:${title}`, ...more]);

const card = ({ name, email }: Person) =>
  lines('VCARD', ['VERSION:3.0', `UID:${email}`, `FN:${name}`, `EMAIL:${email}`]);

/**
 * The content goes inside the inner component, so it may hold whole nested ones, such as the alarm
 * of a task.
 */
const inCalendar = (kind: string, content: readonly string[]) =>
  lines('VCALENDAR', [
    ...['VERSION:2.0', 'PRODID:-//Example//Calendar//EN', `BEGIN:${kind}`],
    ...[`DTSTAMP:${stamp(new Date())}`, ...content, `END:${kind}`],
  ]);

function lines(kind: string, content: readonly string[]): string {
  // The empty last item makes the text end with a line break.
  return [`BEGIN:${kind}`, ...content, `END:${kind}`, ''].join('\r\n');
}

/**
 * Drops hyphens, colons and the fraction of a second, which leaves 16 characters: eight for the
 * day, T, six for the time and Z. `clock` cuts off the last one and its callers take the first
 * eight, so these widths must stay.
 */
function stamp(date: Date): string {
  return date.toISOString().replace(/[-:]|\.\d+/g, '');
}
