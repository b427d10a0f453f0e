import { expect, it } from 'vitest';
import { searchRow, searchTextOf, type SearchedMessage } from './search-row';

const person = (name: string, email: string) => ({ name, email });
const folder = (role: string, path: string) => ({ role, path });

it('holds what a person may search a conversation for', () => {
  const lunch: SearchedMessage = {
    hMsgId: 'lunch@example.org',
    date: 1,
    subject: 'Lunch',
    from: [person('Bob', 'bob@example.org')],
    to: [person('', 'ann@example.org')],
    cc: [],
    bcc: [],
    text: 'Noon?',
  };
  const answer = {
    ...lunch,
    hMsgId: 'answer@example.org',
    date: 2,
    subject: 'Re: Lunch',
    cc: [person('Cem', 'cem@example.org')],
    text: searchTextOf('<p>With <b>pleasure</b></p>', false),
  };
  const categories = [folder('inbox', 'INBOX'), folder('', 'INBOX.Entw&APw-rfe.Work')];
  expect(searchRow(categories, [lunch, answer, { ...lunch, text: '' }])).toEqual({
    subject: 'Re: Lunch\nLunch',
    to_: 'ann@example.org Cem cem@example.org',
    from_: 'Bob bob@example.org',
    categories: 'inbox Entwurfe.Work',
    body: 'With pleasure\nNoon?',
  });
  const series = Array.from({ length: 500 }, (_, part) => ({
    ...{ ...lunch, hMsgId: `${part}` },
    text: `> Noon?\npart${part} ${'x'.repeat(59_000)}`,
  }));
  const { body } = searchRow([], series);
  expect(body.match(/part\d+/g)).toHaveLength(500);
  expect([body.length < 1_001_000, body.includes('Noon')]).toEqual([true, false]);

  const discussion = series.map((message, part) => ({
    ...message,
    text: `${'> Noon?\n'.repeat(400)}${'long '.repeat(part % 50 ? 0 : 8000)}end${part}`,
  }));
  expect(searchRow([], discussion).body.match(/end\d+/g)).toHaveLength(500);
});
