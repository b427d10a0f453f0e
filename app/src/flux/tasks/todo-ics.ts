interface TodoText {
  readonly uid: string;
  readonly title: string;
  /** Seconds since 1970; 0 for none. */
  readonly due?: number | null;
  readonly completed: boolean;
  readonly description?: string | null;
}

/** A to-do as an iCalendar text (RFC 5545). */
export function buildTodoICS({ uid, title, due, completed, description }: TodoText): string {
  const now = dateTime(Date.now() / 1000);
  const lines = [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Quenby//Tasks//EN',
    'BEGIN:VTODO',
    `UID:${uid}`,
    `DTSTAMP:${now}`,
    `SUMMARY:${escaped(title)}`,
    ...(description ? [`DESCRIPTION:${escaped(description)}`] : []),
    ...(due ? [`DUE:${dateTime(due)}`] : []),
    `STATUS:${completed ? 'COMPLETED' : 'NEEDS-ACTION'}`,
    ...(completed ? [`COMPLETED:${now}`] : []),
    'END:VTODO',
    'END:VCALENDAR',
  ];
  return lines.map(line => `${line}\r\n`).join('');
}

function dateTime(seconds: number): string {
  const text = new Date(Math.floor(seconds) * 1000).toISOString();
  return text.replace(/\.\d+/, '').replace(/[-:]/g, '');
}

function escaped(text: string): string {
  return text.replace(/[\\;,]/g, character => `\\${character}`).replace(/\r?\n/g, '\\n');
}
