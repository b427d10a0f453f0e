import { systemLanguage } from '../platform/system-language';

const SECOND = 1000;
let known = { zone: '', askedAt: -Infinity };

/** The name of the zone where the computer is, such as "Europe/Paris". After a journey it is another one. */
export function localTimeZone(): string {
  // Each row of a list asks, and the runtime takes its time for the answer.
  const now = Date.now();
  if (Math.abs(now - known.askedAt) >= SECOND) {
    known = { zone: new Intl.DateTimeFormat().resolvedOptions().timeZone, askedAt: now };
  }
  return known.zone;
}

/** Writes dates by the clocks of where the computer is. The runtime's own formats stay in the zone of their making. */
export class LocalDateFormat {
  private made: { readonly zone: string; readonly format: Intl.DateTimeFormat } | undefined;

  constructor(private readonly fields: Intl.DateTimeFormatOptions) {}

  format(date: Date | number): string {
    return this.current().format(date);
  }

  formatRange(start: Date, end: Date): string {
    return this.current().formatRange(start, end);
  }

  private current(): Intl.DateTimeFormat {
    const zone = localTimeZone();
    // Making one takes longer than drawing a row of the thread list.
    if (this.made?.zone !== zone) {
      this.made = { zone, format: new Intl.DateTimeFormat(systemLanguage, this.fields) };
    }
    return this.made.format;
  }
}
