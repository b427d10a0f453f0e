/*
 * Makes 24 invoices from one court, two for each case, and pairs each with the folder in which it
 * belongs. Number and depth go into subject, message id and date, which keeps the letters
 * distinct.
 */
import { sender } from '../mailbox/bulk-mail';
import { pdf } from '../mailbox/documents';
import type { Letter } from '../mailbox/mime';
import type { Person } from '../mailbox/people';

const DAY = 24 * 3_600_000;

/** An invoice in each of a dozen numbered folders, and in the folder below it. */
export function cases(to: Person, now: Date): { folder: string; letter: Letter }[] {
  const from = sender({ name: 'Court of Rivertown', email: 'fees@court.rivertown.example' });
  return Array.from({ length: 12 }, (_case, i) => i + 1).flatMap(number =>
    [`Cases/${number}`, `Cases/${number}/Court`].map((folder, below) => {
      const subject = `Invoice ${number}-${below + 1}`;
      const text = `The fees of case ${number} are due within 30 days.`;
      // Higher numbers are older: case 1 is 30 and 31 days old, case 12 is 360 and 361.
      const letter = {
        ...{ from, to: [to], subject, text, messageId: `invoice-${number}-${below}@court.example` },
        date: new Date(now.getTime() - (30 * number + below) * DAY),
        files: [{ name: `${subject}.pdf`, type: 'application/pdf', content: pdf(subject, [text]) }],
      };
      return { folder, letter };
    }),
  );
}
