import { expect, it, vi } from 'vitest';
import {
  formatAddress,
  newLine,
  parseAddress,
  parseBirthday,
  parseName,
  parseType,
  removeRandomSemicolons,
  serializeAddress,
  serializeBirthday,
} from './vcf-helpers';

vi.mock('quenby-exports', async () => ({
  ContentLines: await import('../../../src/utils/content-lines'),
}));

it.each([
  ['1990-05-15', { year: 1990, month: 5, day: 15 }, '1990-05-15'],
  ['19900515', { year: 1990, month: 5, day: 15 }, '1990-05-15'],
  ['1990-05-15T00:00:00Z', { year: 1990, month: 5, day: 15 }, '1990-05-15'],
  ['1985', { year: 1985, month: -1, day: -1 }, '1985'],
  ['1985-06', { year: 1985, month: 6, day: -1 }, '1985-06'],
  ['--0515', { year: -1, month: 5, day: 15 }, '--05-15'],
  ['--05-15', { year: -1, month: 5, day: 15 }, '--05-15'],
  ['---15', { year: -1, month: -1, day: 15 }, '---15'],
  ['in spring', { year: -1, month: -1, day: -1 }, ''],
])('reads the birthday %s as %j and writes it as %j', (text, date, written) => {
  expect(parseBirthday(text)).toEqual(date);
  expect(serializeBirthday(date)).toBe(written);
});

it.each([
  [['home'], 'home'],
  [['INTERNET', 'pref', 'cell'], 'cell'],
  [['internet', 'PREF', 'VOICE'], undefined],
  [[], undefined],
])('of the types %j, %s says what the entry is', (types, shown) => {
  expect(parseType(types)).toBe(shown);
});

it.each([
  ['Smith;John;;Dr;Jr', 'Dr John Smith Jr', 'John', 'Smith'],
  ['Doe;Jane', 'Jane Doe', 'Jane', 'Doe'],
  ['O\\;Hara;Ann\\, Marie', 'Ann, Marie O;Hara', 'Ann, Marie', 'O;Hara'],
  ['', '', '', ''],
])('reads the name %s as %j', (value, displayName, givenName, familyName) => {
  expect(parseName(newLine('N', value))).toMatchObject({ displayName, givenName, familyName });
});

it.each([
  ['hello;world', 'hello world'],
  [';a;;b;', 'a b'],
  [';;;', ''],
])('reads the title %j as %j', (title, shown) => {
  expect(removeRandomSemicolons(title)).toBe(shown);
});

it('keeps what an address consists of', () => {
  const value = ';123 Main St\\; rear;Apt 4;Springfield;IL;62701;USA';
  const address = parseAddress({ ...newLine('ADR', value), parameters: ';TYPE=work,pref' });
  expect(address).toMatchObject({
    ...{ streetAddress: '123 Main St; rear', extendedAddress: 'Apt 4', type: 'work' },
    formattedValue: '123 Main St; rear\nApt 4\nSpringfield IL 62701\nUSA',
  });
  expect(serializeAddress(address)).toBe(value);
  expect(formatAddress({ streetAddress: '1 Main St\\, Suite 1\\nRear', city: '' })).toBe(
    '1 Main St, Suite 1\nRear',
  );
});

it.each([[';5 Main Street;;Leeds;;;'], [';;5 Main Street;Leeds;;;']])(
  'takes the only line of %s for the street',
  value => {
    const address = parseAddress(newLine('ADR', value));
    expect(address).toMatchObject({ streetAddress: '5 Main Street', extendedAddress: '' });
    expect(serializeAddress(address)).toBe(';;5 Main Street;Leeds;;;');
  },
);
