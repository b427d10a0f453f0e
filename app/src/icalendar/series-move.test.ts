/*
 * Checks `moveSeries` by reading the dates of a series before and after one of them is moved. The
 * first test builds random series for each of a list of rules, moves a random date by up to a week
 * and compares the two sorted lists place by place. The second traces one fixed series whose moved
 * date stands beside its rule.
 */
import { expect, it } from 'vitest';
import { Random } from '../../../testing/mailbox/random';
import { parseCalendar } from './calendar-text';
import { DAY } from './clock';
import { datesInWindow } from './event-dates';
import { addExclusionDate, moveSeries } from './series-text';

const END = '2036-01-01';
/**
 * Days around the end of February, in a common year and in a leap year, where month lengths differ
 * most.
 */
const FIRST_DAYS = ['2023-01-28', '2023-02-28', '2023-03-01', '2024-03-01', '2026-04-05'];

const at = (day: string) => Date.parse(`${day}T09:00Z`) / 1000;
const dayOf = (date: number) => new Date(date * 1000).toISOString().slice(0, 10);
const basic = (date: number) => `${dayOf(date).replaceAll('-', '')}T090000Z`;
/**
 * Sorted, since the test pairs former and new dates by their index.
 */
const datesOf = (ics: string) =>
  datesInWindow(parseCalendar(ics), { start: 0, end: at(END) })
    .map(({ start }) => start)
    .sort((one, other) => one - other);

/** Ten dates, of which one was taken out. */
function seriesOf(rule: string, random: Random): string {
  const day = random.pick(FIRST_DAYS);
  const [, month, monthDay] = day.split('-').map(Number);
  // From 2023-01-28, "YEARLY;BYMONTH=?;BYMONTHDAY=?" becomes "YEARLY;BYMONTH=1;BYMONTHDAY=28".
  const named = rule.replace('MONTH=?', `MONTH=${month}`).replace('DAY=?', `DAY=${monthDay}`);
  const text = (start: number, end: number) =>
    [
      ...['BEGIN:VCALENDAR', 'VERSION:2.0', 'BEGIN:VEVENT', 'UID:1', `DTSTART:${basic(start)}`],
      ...[`RRULE:FREQ=${named};UNTIL=${basic(end)}`, 'END:VEVENT', 'END:VCALENDAR'],
    ].join('\r\n');
  // The day itself need not be one of the rule's.
  const dates = datesOf(text(at(day), at(END))).slice(1, 11);
  // Written anew to begin on a date that the rule itself gave. The first date is never the one
  // taken out.
  return addExclusionDate(text(dates[0]!, dates.at(-1)!), random.pick(dates.slice(1)), false);
}

it.each([
  ...['DAILY;INTERVAL=3', 'WEEKLY;BYDAY=MO,FR', 'WEEKLY;INTERVAL=2;BYDAY=TU,SU'],
  ...['MONTHLY', 'MONTHLY;INTERVAL=3', 'MONTHLY;BYMONTHDAY=?', 'MONTHLY;BYMONTHDAY=-1'],
  ...['MONTHLY;BYDAY=1MO', 'MONTHLY;BYDAY=-1FR', 'YEARLY', 'YEARLY;BYMONTH=?;BYMONTHDAY=?'],
  ...['YEARLY;BYMONTH=5;BYDAY=2SU', 'YEARLY;BYMONTH=2;BYMONTHDAY=-1'],
])('%s: whoever moves one date finds it there, and all others beside their former days', rule => {
  // A fixed seed gives each run the same stories, so a failure can be repeated.
  const random = new Random(1);
  for (let story = 0; story < 60; story += 1) {
    const ics = seriesOf(rule, random);
    const before = datesOf(ics);
    const place = random.below(before.length);
    const days = random.pick([-7, -3, -2, -1, 1, 2, 3, 7]);
    const to = before[place]! + days * DAY;
    const moved = moveSeries(ics, before[place]!, { start: to, end: to + 3600 });
    const after = datesOf(moved);
    const told = `${ics}\n${dayOf(before[place]!)} to ${dayOf(to)}:\n${moved}`;
    // Asked before the skip below, so it holds even where short months lose their date.
    expect(after.map(dayOf), told).toContain(dayOf(to));
    // Whoever asks for the 30th has none in February.
    if (/MONTHLY(?!;BYDAY)/.test(rule) && /-(29|30)$/.test(dayOf(to))) continue;
    // Pairing by index below makes sense only while no date is lost or added.
    expect(after.length, told).toBe(before.length);
    // How far each date lies from a plain shift: with 3 days, one of the 10th may land from the
    // 6th to the 20th.
    const apart = after.map((date, index) => Math.abs(date - before[index]! - days * DAY));
    expect(Math.max(...apart), told).toBeLessThanOrEqual(7 * DAY);
  }
});

it('comes to an end when somebody moves a further date to a day that the months of the rule lack', () => {
  const ics = [
    ...[
      'BEGIN:VCALENDAR',
      'VERSION:2.0',
      'BEGIN:VEVENT',
      'UID:1',
      `DTSTART:${basic(at('2026-12-28'))}`,
    ],
    ...['RRULE:FREQ=YEARLY;COUNT=2', `RDATE:${basic(at('2027-01-28'))}`],
    ...['END:VEVENT', 'END:VCALENDAR'],
  ].join('\r\n');
  const to = at('2027-03-30');
  const moved = moveSeries(ics, at('2027-01-28'), { start: to, end: to + 3600 });
  // From 28 January to 30 March is 61 days, and 61 days after 28 December is 27 February, in both
  // years.
  expect(datesOf(moved).map(dayOf)).toEqual(['2027-02-27', '2027-03-30', '2028-02-27']);
});
