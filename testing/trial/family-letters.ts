/*
 * Writes three letters that belong to one family: a message from the brother, the mother's answer,
 * which refers to it by message id, and an invitation. Their dates are counted back from the given
 * time, two hours, one and a half and one, so that the answer follows its original.
 */
import type { Letter } from '../mailbox/mime';
import { circles, type Person } from '../mailbox/people';
import { trialAccounts } from './accounts';

const HOUR = 3_600_000;
const stamp = (date: Date) => date.toISOString().replace(/[-:]|\.\d+/g, '');

/** What Nora's family writes to both of her addresses. Her brother's letters are for their mother, too. */
export function familyLetters(now: Date): Letter[] {
  const [from] = circles.brother as [Person];
  const [mother] = circles.mother as [Person];
  // Name and address replace those of the brother, whose entry serves as the pattern.
  const nora = trialAccounts.map(({ email }): Person => ({ ...from, name: 'Nora Lind', email }));
  const to = [...nora, mother];
  // Rounds up to the next full hour and adds two days: at 14:20 the supper starts at 15:00 the day
  // after tomorrow.
  const supper = new Date(Math.ceil(now.getTime() / HOUR) * HOUR + 48 * HOUR);
  // The same text serves as the letter's calendar part and as its attached file, so both describe
  // one event with one UID.
  const calendar = [
    ...['BEGIN:VCALENDAR', 'VERSION:2.0', 'METHOD:REQUEST', 'BEGIN:VEVENT', 'UID:family-supper'],
    ...[`DTSTAMP:${stamp(now)}`, `DTSTART:${stamp(supper)}`, 'DURATION:PT2H'],
    ...['SUMMARY:Family supper', `ORGANIZER;CN=${from.name}:mailto:${from.email}`],
    ...to.map(({ name, email }) => `ATTENDEE;CN=${name};RSVP=TRUE:mailto:${email}`),
    ...['END:VEVENT', 'END:VCALENDAR', ''],
  ].join('\r\n');
  return [
    {
      ...{ from, to, subject: 'The old photographs', messageId: 'photographs@lindwerk.example' },
      date: new Date(now.getTime() - 2 * HOUR),
      text: 'I have found three boxes in the attic. Who wants to see them first?',
    },
    {
      // All that she says stands in the subject.
      ...{ from: mother, to: nora, subject: 'Careful, the attic floor is wet!', text: '' },
      ...{ messageId: 'attic@example.net', references: ['photographs@lindwerk.example'] },
      date: new Date(now.getTime() - 1.5 * HOUR),
    },
    {
      ...{ from, to, subject: 'Invitation: Family supper', messageId: 'supper@lindwerk.example' },
      date: new Date(now.getTime() - HOUR),
      text: 'Family supper, at ours',
      calendar: { method: 'REQUEST', text: calendar },
      files: [{ name: 'invite.ics', type: 'application/ics', content: Buffer.from(calendar) }],
    },
  ];
}
