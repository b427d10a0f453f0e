import type { DateRecord } from './contact-form-data';

/** What is known of the date, in the words of the person's language. */
export function birthdayText({ year, month, day }: DateRecord = {}, locale?: string): string {
  const [hasYear, hasMonth, hasDay] = [year, month, day].map(part => part && part > 0);
  if (!hasYear && !hasMonth && !hasDay) return '';
  // A leap year, for the 29th of February.
  const date = new Date(hasYear ? year! : 2000, hasMonth ? month! - 1 : 0, hasDay ? day! : 1);
  return date.toLocaleDateString(locale, {
    ...(hasYear && { year: 'numeric' }),
    ...(hasMonth && { month: hasDay ? 'numeric' : 'long' }),
    ...(hasDay && { day: 'numeric' }),
  });
}
