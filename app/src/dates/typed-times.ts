import { format } from './date-formats';
import { dayjs } from './date-library';
import { withLatinDigits } from './typed-digits';

export interface TimeOfDay {
  readonly hour: number;
  readonly minute: number;
}

/** Appointments before eight in the morning are rare: whoever types 3 means the afternoon. */
export const LAST_AFTERNOON_HOUR = 7;

/** Takes "3", "3pm", "14:45" and the like; null when it names no time. */
export function timeFromString(typed: string): TimeOfDay | null {
  const text = withLatinDigits(typed);
  const [, hours, minutes = '0'] = /^\D*(\d{1,2})(?:\D*(\d{1,2}))?/.exec(text) ?? [];
  const minute = Number(minutes);
  let hour = Number(hours);
  if (hours === undefined || hour > 23 || minute > 59) return null;

  const half = halfOfDay(text);
  const isBare = hasHalves() && /^\s*\d{1,2}(:\d{1,2})?\s*$/.test(text);
  if (hour < 12 && (half === 'pm' || (isBare && hour <= LAST_AFTERNOON_HOUR))) hour += 12;
  if (hour === 12 && half === 'am') hour = 0;
  return { hour, minute };
}

/** Whether times are written with AM and PM. Elsewhere 3:00 is always at night. */
export const hasHalves = () => digitsAt(3) === digitsAt(15);

const digitsAt = (hour: number) =>
  format(dayjs().hour(hour).minute(0), 'LT')!.replace(/\P{Number}/gu, '');

/** As the person's language marks it, or English. */
function halfOfDay(text: string): 'am' | 'pm' | null {
  const written = text.toLowerCase();
  const word = (hour: number) => dayjs().hour(hour).format('a').toLowerCase();
  if (written.includes(word(15)) || /\dp|\bpm?\b/.test(written)) return 'pm';
  return written.includes(word(9)) || /\da|\bam?\b/.test(written) ? 'am' : null;
}
