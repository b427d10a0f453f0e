/*
 * Builds two letters that are about what is attached to them: a calendar file with fifty events,
 * put together line by line, and a ticket whose HTML shows the attached picture. Both letters are
 * dated back from the moment passed in, and the events count forward from it.
 */
import { sender } from '../mailbox/bulk-mail';
import type { Letter } from '../mailbox/mime';
import { circles, type Person } from '../mailbox/people';
import { qrCode } from '../mailbox/pictures';

const HOUR = 3_600_000;
/**
 * The T and the closing Z stay, so the time still reads as UTC.
 */
const stamp = (date: Date) => date.toISOString().replace(/[-:]|\.\d+/g, '');

/** What schools, railways and web sites have their programs write. */
export function programsLetters(to: Person, now: Date): Letter[] {
  const at = (hours: number) => new Date(now.getTime() - hours * HOUR);
  const [teacher] = circles.school as [Person];
  return [
    {
      from: sender({ name: 'Elin Forsberg via Parents Portal', email: 'noreply@parents.example' }),
      ...{ to: [to], subject: 'All dates of the school year', date: at(11) },
      ...{ messageId: 'dates@parents.example', headers: { 'Reply-To': teacher.email } },
      text: 'Dear parents,\n\nthe attached file has all evenings of this year.',
      files: [
        { name: 'School year.ics', type: 'text/calendar; method=PUBLISH', content: evenings(now) },
      ],
    },
    {
      from: sender({ name: 'Night Trains', email: 'tickets@nighttrains.example' }),
      ...{ to: [to], subject: 'Your ticket to Vienna', date: at(12) },
      messageId: 'ticket@nighttrains.example',
      html:
        '<html><body style="background:#ffffff"><p>Show this code on the train.</p>' +
        '<img src="cid:code@nighttrains.example" alt="Ticket"></body></html>',
      files: [
        {
          ...{ name: 'Ticket.png', type: 'image/png', contentId: 'code@nighttrains.example' },
          content: qrCode('Vienna 47110815'),
        },
      ],
    },
  ];
}

/** Fifty in one file. */
function evenings(now: Date): Buffer {
  // Rounded up to the full hour in UTC: at 14:20 the first evening begins at 15:00.
  const first = Math.ceil(now.getTime() / HOUR) * HOUR;
  // A week lies between two of them, so the last, with `i` = 49, begins 343 days after the first.
  const events = Array.from({ length: 50 }, (_event, i) => [
    ...['BEGIN:VEVENT', `UID:evening-${i}@parents.example`, `DTSTAMP:${stamp(now)}`],
    ...[`DTSTART:${stamp(new Date(first + i * 7 * 24 * HOUR))}`, 'DURATION:PT2H'],
    ...[`SUMMARY:Parents' evening ${i + 1}`, 'END:VEVENT'],
  ]);
  const head = ['BEGIN:VCALENDAR', 'VERSION:2.0', 'METHOD:PUBLISH'];
  // The empty item at the end gives the last line its line break, too.
  return Buffer.from([...head, ...events.flat(), 'END:VCALENDAR', ''].join('\r\n'));
}
