import type { Parser } from 'chrono-node/en';
import { systemLanguage } from '../platform/system-language';

/** Without a year, "12.01." is a day, but "12.30" a time, and "9-11" a span of them. */
export const IN_NUMBERS =
  /\d{1,2}(?:([./-])\d{1,2}\1(?:\d{4}|\d\d)|\/\d{1,2}|\.\d{1,2}\.)(?![\d/:-]|\.\d)/;

/** The library always reads "5/1" and "5.1.2027" as Americans do, and "12.01." as a time. */
export const datesInNumbers: Parser = {
  pattern: () => IN_NUMBERS,
  extract({ text }, { index, 0: written }) {
    // Part of something longer, such as the number of a version.
    if (/[\w./:-]$/.test(text.slice(0, index))) return null;
    const [first, second, year] = written.match(/\d+/g)!.map(Number);
    const [day, month] = hasDayFirst(written) ? [first!, second!] : [second!, first!];
    if (day < 1 || day > 31 || month < 1 || month > 12) return null;
    return { day, month, ...(year !== undefined && { year: year < 100 ? 2000 + year : year }) };
  },
};

/** Dots part the numbers where the day comes first, but for a few languages, whose speakers write them otherwise. */
function hasDayFirst(written: string): boolean {
  const fields = { day: 'numeric', month: 'numeric' } as const;
  const example = new Intl.DateTimeFormat(systemLanguage, fields).format(new Date(2027, 0, 2));
  const isUsual = example.indexOf('2') < example.indexOf('1');
  return isUsual || (written.includes('.') && !example.includes('.'));
}
