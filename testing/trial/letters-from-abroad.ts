/*
 * Makes two letters in Hebrew and one in Thai, which test how text of mixed direction and text
 * without blanks is shown. The first has a page with a table, the second an invitation whose long
 * lines are parted by bytes, the third plain text only.
 */
import { sender } from '../mailbox/bulk-mail';
import { escapeHtml } from '../mailbox/mail-programs';
import type { Letter } from '../mailbox/mime';
import { circles, type Person } from '../mailbox/people';

const HOUR = 3_600_000;
const stamp = (date: Date) => date.toISOString().replace(/[-:]|\.\d+/g, '');

const OFFER = [
  'Google Pixel 9 עולה 899 ש"ח, לפני מע"מ.',
  'WhatsApp: לדבר עם דינה (דחוף)',
  'נתראה ביום חמישי.',
];
const PRICES = [
  ['דגם', 'מחיר'],
  ['Pixel 9', '899 ש"ח'],
  ['iPhone 15', '2,490 ש"ח'],
];
/**
 * Also the subject and text of its letter, where the comma stands as it is. In the calendar's
 * summary it needs a backslash, and the replacement there covers the first comma only.
 */
const MEETING = 'פגישה עם הספק של Google Pixel 9 בשעה 15:00, בחדר הישיבות הגדול';

/** In scripts that run from right to left, or that put no blanks between words. */
export function lettersFromAbroad(to: Person, now: Date): Letter[] {
  const [from] = circles.friendHe as [Person];
  const at = (hours: number) => new Date(now.getTime() - hours * HOUR);
  // The rows have no end tag, which HTML allows. Escaping matters here, as the prices contain
  // quotation marks.
  const rows = PRICES.map(row => `<tr>${row.map(cell => `<td>${escapeHtml(cell)}</td>`).join('')}`);
  const start = new Date(Math.ceil(now.getTime() / HOUR) * HOUR + 72 * HOUR);
  const calendar = inPieces(
    [
      ...['BEGIN:VCALENDAR', 'VERSION:2.0', 'METHOD:REQUEST', 'BEGIN:VEVENT', 'UID:supplier'],
      ...[`DTSTAMP:${stamp(now)}`, `DTSTART:${stamp(start)}`, 'DURATION:PT1H'],
      ...[
        `SUMMARY:${MEETING.replace(',', '\\,')}`,
        `ORGANIZER;CN=${from.name}:mailto:${from.email}`,
      ],
      ...[`ATTENDEE;CN=${to.name};RSVP=TRUE:mailto:${to.email}`, 'END:VEVENT', 'END:VCALENDAR'],
    ].join('\r\n'),
  );
  return [
    {
      // Only its page says in which direction it runs.
      ...{ from, to: [to], subject: 'RE: הצעת מחיר ל-Google Pixel 9 (דחוף!)', date: at(8) },
      ...{ messageId: 'prices@example.com', text: OFFER.join('\n') },
      html:
        `<html><body dir="rtl">${OFFER.map(line => `<div>${escapeHtml(line)}</div>`).join('')}` +
        `<table border="1">${rows.join('')}</table></body></html>`,
    },
    {
      ...{ from, to: [to], subject: MEETING, date: at(9), messageId: 'supplier@example.com' },
      text: MEETING,
      calendar: { method: 'REQUEST', text: calendar },
    },
    {
      from: sender({ name: 'โรงแรมริมน้ำ', email: 'hello@rimnam.example' }),
      ...{ to: [to], subject: 'ใบเสนอราคาโรงแรม', date: at(10), messageId: 'hotel@rimnam.example' },
      text: 'สวัสดีค่ะ\n\nห้องพักริมแม่น้ำราคาคืนละ 1,900 บาทรวมอาหารเช้า กรุณายืนยันภายในวันศุกร์',
    },
  ];
}

/** Parts long lines after 75 bytes, as simple programs do: also in the midst of a letter. */
function inPieces(text: string): Buffer {
  // In latin1 each byte becomes one character, so the pattern below counts bytes, though a Hebrew
  // letter takes two.
  const lines = Buffer.from(text).toString('latin1').split('\r\n');
  // Breaks come after 75 bytes and then after each further 74, because the blank that begins a
  // continued line counts as well. A line of 160 bytes is parted after 75 and 149; one of exactly
  // 75 stays whole, as something must follow a break.
  const parted = lines.map(line => line.replace(/(?<=^.{75}|^.{75}(?:.{74})+)(?=.)/g, '\r\n '));
  // The way back through latin1 restores the same bytes, which is why the result is a buffer and
  // not a string: a parted letter is no valid text until the lines are joined.
  return Buffer.from(`${parted.join('\r\n')}\r\n`, 'latin1');
}
