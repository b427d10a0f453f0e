/*
 * Makes up a meeting and the letter that invites the owner to it, in some cases followed by its
 * cancellation. Title, place, times and uid are settled once, and both letters are built from
 * them, so a calendar can match the second to the first. The same calendar text travels twice in
 * each letter, as `calendar` and as an attached file.
 */
import type { FiledLetter, Occasion, Owner } from './letters';
import { longDate, time } from './local-time';
import { write } from './mail-programs';
import { circles, type Circle } from './people';

type Meeting = readonly [organiser: Circle, title: string, place: string];

const meetings: Readonly<Record<Owner['life'], readonly Meeting[]>> = {
  private: [
    ['school', "Parents' evening, class 3b", 'Hillside School, room 12'],
    ['friend', 'Choir rehearsal', 'Harbour hall'],
    ['friend', 'Dinner at ours', '{number} {street}'],
    ['brother', "Dad's birthday", 'The boathouse'],
    ['neighbour', 'Bicycle repair evening', 'The yard'],
  ],
  work: [
    ['colleague', 'Site meeting: {project}', '{street}, by the gate'],
    ['colleague', 'Model evening', 'Studio, big table'],
    ['nursery', '{project}: choosing the trees', 'Hale Nurseries, field 4'],
    ['client', '{project}: next steps', 'Town hall, room {number}'],
    ['colleague', 'Monday round', 'Studio'],
  ],
};

/**
 * Turns 2026-03-05T09:30:00.000Z into 20260305T093000Z, the UTC form that calendars use.
 */
const stamp = (date: Date) => date.toISOString().replace(/[-:]|\.\d+/g, '');

const HOUR = 3_600_000;

/** Somebody asks the owner to a meeting in the next days; now and then it is called off later. */
export function invitation(occasion: Occasion): FiledLetter[] {
  const { random, owner, end } = occasion;
  const meeting = random.pick(meetings[owner.life]);
  // Title and place are said with the words of one occasion, and `project` is read from those
  // words when the letter is built, so both must be said before that.
  const title = occasion.say(meeting[1]);
  const place = occasion.say(meeting[2]);
  const organiser = random.pick(circles[meeting[0]]);
  const day = new Date(end.getTime() + random.between(1, 12) * 24 * HOUR);
  // These are UTC hours, while the letter shows wall time: a start at 7 reads 8:00 AM in winter
  // and 9:00 AM in summer. The day is at least the next one in UTC, so the meeting starts after
  // `end`. Full hours are twice as likely as half ones.
  day.setUTCHours(random.between(7, 17), random.pick([0, 0, 30]), 0, 0);
  const until = new Date(day.getTime() + random.pick([1, 1.5, 2]) * HOUR);
  // Drawn once, outside `letter`: a cancellation finds its event by this uid, and its higher
  // sequence number makes it the newer state.
  const uid = occasion.messageId(organiser);
  const text = (status: string, method: string, sequence: number) =>
    [
      'BEGIN:VCALENDAR',
      'VERSION:2.0',
      'PRODID:-//Example//Calendar//EN',
      `METHOD:${method}`,
      'BEGIN:VEVENT',
      `UID:${uid}`,
      `SEQUENCE:${sequence}`,
      `DTSTAMP:${stamp(end)}`,
      `DTSTART:${stamp(day)}`,
      `DTEND:${stamp(until)}`,
      `SUMMARY:${title}`,
      `LOCATION:${place.replace(/[,;]/g, '\\$&')}`,
      `STATUS:${status}`,
      `ORGANIZER;CN=${organiser.name}:mailto:${organiser.email}`,
      `ATTENDEE;CN=${owner.name};PARTSTAT=NEEDS-ACTION;RSVP=TRUE:mailto:${owner.email}`,
      'END:VEVENT',
      'END:VCALENDAR',
      '',
    ].join('\r\n');
  const letter = (method: 'REQUEST' | 'CANCEL', date: Date): FiledLetter => {
    const isOff = method === 'CANCEL';
    const when = `${longDate(day, 'en')}, ${time(day, 'en')}`;
    const calendar = {
      method,
      text: text(isOff ? 'CANCELLED' : 'CONFIRMED', method, isOff ? 1 : 0),
    };
    return {
      from: organiser,
      to: [owner],
      subject: `${isOff ? 'Cancelled' : 'Invitation'}: ${title}`,
      date,
      messageId: occasion.messageId(organiser),
      ...write(`${title}\n${when}\n${place}`, organiser),
      calendar,
      files: [{ name: 'invite.ics', type: 'application/ics', content: Buffer.from(calendar.text) }],
      kind: 'talk',
      project: occasion.words.get('project'),
    };
  };
  if (random.chance(0.85)) return [letter('REQUEST', end)];
  // The invitation moves back by 20 hours so that the cancellation can be the last message, at
  // `end`.
  return [letter('REQUEST', new Date(end.getTime() - 20 * HOUR)), letter('CANCEL', end)];
}
