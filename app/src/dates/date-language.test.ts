import dayjs from 'dayjs';
import localeData from 'dayjs/plugin/localeData';
import localizedFormat from 'dayjs/plugin/localizedFormat';
import { describe, expect, it } from 'vitest';
import { dateLanguage, weekOf } from './date-language';

dayjs.extend(localizedFormat);
dayjs.extend(localeData);

const date = dayjs(new Date(2027, 0, 2, 15, 5));
const inLanguage = (language: string) => {
  const locale = dateLanguage(language);
  dayjs.locale(locale, undefined, true);
  return date.locale(locale.name);
};

describe('dateLanguage', () => {
  it.each([
    ['de', 'llll', 'Sa, 2. Jan. 2027, 15:05'],
    ['en-GB', 'LT', '15:05'],
    ['en-CA', 'h:mm A', '3:05 P.M.'],
    ['ja', 'LL', '2027年1月2日'],
    ['es', 'LL', '2 de enero de 2027'], // "de" is a word, not the fields "d" and "e"
    ['ru', 'D MMMM', '2 января'], // inflected beside a day
    ['ru', 'MMMM YYYY', 'январь 2027'],
    ['fa', 'YYYY', '2027'], // not the year of the Persian calendar
  ])('writes in %s the pattern %j as %j', (language, pattern, text) => {
    expect(inLanguage(language).format(pattern)).toBe(text);
  });

  it('tells the names and the first day of the week', () => {
    const german = inLanguage('de').localeData();
    expect(german.firstDayOfWeek()).toBe(1);
    expect(german.months()[2]).toBe('März');
    expect(german.weekdaysMin().join(' ')).toBe('So Mo Di Mi Do Fr Sa');
    expect(inLanguage('zh-CN').localeData().weekdaysMin().join(' ')).toBe('日 一 二 三 四 五 六');
    expect(inLanguage('he').localeData().weekdaysMin()[6]).toBe('ש׳'); // as short as the others
  });

  it.each([
    ['en-US', 0, [6, 0]],
    ['he', 0, [5, 6]],
    ['fa', 6, [5]],
  ])('knows when weeks begin and end in %s', (language, firstDay, weekend) => {
    expect(weekOf(language)).toEqual({ firstDay, weekend });
  });
});
