import type { Contact, Message } from 'quenby-exports';
import { clicksOf, opensOf } from './tracking-results';

export const REPORT_HEADER = 'Sent,From,To,Cc,Bcc,Date,Subject,Opens,Clicks\n';

/** A message as a line of the report. */
export function reportLine(message: Message): string {
  const { from, to, cc, bcc, date, subject } = message;
  const isSent = message.isFromMe();
  const tracked = (times: number | null) => (isSent ? (times ?? 'off') : '');
  const cells = [
    isSent,
    ...[from, to, cc, bcc].map(listOf),
    date,
    subject,
    tracked(opensOf(message)),
    tracked(clicksOf(message)),
  ];
  return `${cells.map(quoted).join(',')}\n`;
}

const listOf = (contacts: readonly Contact[]) => contacts.map(String).join(', ');

/** Spreadsheet programs would carry out what a stranger has written as a formula. */
const asText = (cell: string) => (/^[=+\-@\t\r]/.test(cell) ? `'${cell}` : cell);

const quoted = (cell: unknown) => `"${asText(String(cell)).replaceAll('"', '""')}"`;
