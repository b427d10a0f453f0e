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
  const long = { ...answer, text: 'x'.repeat(59_998) };
  expect(searchRow([], [long, lunch]).body.slice(-3)).toBe('x\nN');
});
