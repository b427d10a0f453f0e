import { expect, it } from 'vitest';
import { contactsInText } from './contacts-in-text';

it.each([
  [
    'Ann Lee <a@b.cd>, "Bo Ek" <b@b.cd>',
    [
      ['a@b.cd', 'Ann Lee'],
      ['b@b.cd', 'Bo Ek'],
    ],
  ],
  [
    '"Ek, Bo" <b@b.cd>, "Lee; Ann" <a@b.cd>',
    [
      ['b@b.cd', 'Ek, Bo'],
      ['a@b.cd', 'Lee; Ann'],
    ],
  ],
  [
    'Ek, Bo <b@b.cd>; Lee, Ann <a@b.cd>',
    [
      ['b@b.cd', 'Ek, Bo'],
      ['a@b.cd', 'Lee, Ann'],
    ],
  ],
  [
    'Ek, Bo <b@b.cd>, a@b.cd, Dr. Ann Lee, MD <a@b.cd>',
    [
      ['b@b.cd', 'Ek, Bo'],
      ['a@b.cd', 'a@b.cd'],
      ['a@b.cd', 'Dr. Ann Lee, MD'],
    ],
  ],
  [
    'a@b.cd; b@b.cd',
    [
      ['a@b.cd', 'a@b.cd'],
      ['b@b.cd', 'b@b.cd'],
    ],
  ],
  [
    '李四 <b@y.cn>；"営業、佐藤" <c@y.jp>、佐藤 <d@y.jp>، عمر <e@y.eg>؛a@b.cd،b@b.cd',
    [
      ['b@y.cn', '李四'],
      ['c@y.jp', '営業、佐藤'],
      ['d@y.jp', '佐藤'],
      ['e@y.eg', 'عمر'],
      ['a@b.cd', 'a@b.cd'],
      ['b@b.cd', 'b@b.cd'],
    ],
  ],
  ['a@b.cd (Ann)', [['a@b.cd', 'a@b.cd']]],
  [
    'Ann <a@b.cd> Bo (b@b.cd)',
    [
      ['a@b.cd', 'Ann'],
      ['b@b.cd', 'Bo'],
    ],
  ],
  ["'a@b.cd'", [['a@b.cd', 'a@b.cd']]],
  ['"" <a@b.cd>', [['a@b.cd', 'a@b.cd']]],
  ['To:\nAnn <a@b.cd>', [['a@b.cd', 'Ann']]],
  ['Ann', []],
])('finds people in %j', (text, people) => {
  expect(contactsInText(text).map(({ email, name }) => [email, name])).toEqual(people);
});
