import { expect, it } from 'vitest';
import { cleanSnippet } from './clean-snippet';

it.each([
  ['See you at nine.\n\nOn Tue, 4 Jun 2024, Ann Lee wrote:\n> When?', 'See you at nine.'],
  ['See you on Monday.\nOn Dec 29 2026, Ann Lee wrote:\nWhen?', 'See you on Monday.'],
  ['> When?\n> Where?\n\nAt nine,  at home.', 'At nine, at home.'],
  ['> When?\n> Where?', '> When? > Where?'],
  [
    '-----Original Message-----\nFrom: Ann\nSent: Monday\nTo: Bob\nSubject: Tea\nGreen or black?',
    'Green or black?',
  ],
  ['Thanks!\n-- \nAnn Lee, Garden Club', 'Thanks!'],
  ['Thanks -- really!', 'Thanks -- really!'],
  ['On my way. Sent from my Phone', 'On my way.'],
  ['Sent from my Phone', 'Sent from my Phone'],
  ['Danke! Am 04.06.2024 um 10:00 schrieb Ann Lee: Hallo', 'Danke!'],
  ['04/06/2024, 10:00, Анна написала: Привет всем', 'Привет всем'],
  ['Merci beaucoup Le', 'Merci beaucoup'],
  ['Хорошо. В', 'Хорошо.'],
  ['The kettle is on', 'The kettle is'], // nobody can tell it from the beginning of "On Tue, ..."
  ['Leave the melon', 'Leave the melon'],
  ['', ''],
  [undefined, ''],
])('leaves of %j the sender’s own words', (snippet, expected) => {
  expect(cleanSnippet(snippet)).toBe(expected);
});

it('takes no longer for a preview that looks like the beginning of many quotes', () => {
  const start = performance.now();
  cleanSnippet('On 1.1.2024 '.repeat(2000));
  expect(performance.now() - start).toBeLessThan(500);
});
