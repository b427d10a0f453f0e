import { expect, it } from 'vitest';
import { entriesToShow, withExtension, type EntryChoice } from './entry-order';

const file = (name: string, size: number, modifiedAt: number) => ({
  name,
  isFolder: false,
  size,
  modifiedAt,
});
const entries = [
  file('scan 10.PDF', 5, 3),
  file('scan 9.pdf', 7, 1),
  file('.secret', 1, 1),
  file('Öl.txt', 5, 2),
  { name: 'work', isFolder: true, size: 4096, modifiedAt: 9 },
];
const usual: EntryChoice = {
  order: { column: 'name', isDescending: false },
  showsHidden: false,
  showsFiles: true,
  filter: undefined,
};

it.each<[string, Partial<EntryChoice>, string[]]>([
  ['by name, numbers as numbers', {}, ['work', 'Öl.txt', 'scan 9.pdf', 'scan 10.PDF']],
  [
    'latest first',
    { order: { column: 'modifiedAt', isDescending: true } },
    ['work', 'scan 10.PDF', 'Öl.txt', 'scan 9.pdf'],
  ],
  [
    'equal sizes by name',
    { order: { column: 'size', isDescending: false }, showsHidden: true },
    ['work', '.secret', 'Öl.txt', 'scan 10.PDF', 'scan 9.pdf'],
  ],
  [
    'one kind of file',
    { filter: { name: 'PDF', extensions: ['pdf'] } },
    ['work', 'scan 9.pdf', 'scan 10.PDF'],
  ],
  ['folders to choose from', { showsFiles: false }, ['work']],
])('lists %s', (_case, choice, names) => {
  expect(entriesToShow(entries, { ...usual, ...choice }).map(entry => entry.name)).toEqual(names);
});

it.each([
  ['letter', ['eml'], 'letter.eml'],
  ['letter.txt', ['eml'], 'letter.txt'],
  ['.profile', ['txt'], '.profile.txt'],
  ['letter', ['*'], 'letter'],
])('saves %j, of the kinds %j, as %j', (name, extensions, saved) => {
  expect(withExtension(name, { name: 'Kind', extensions })).toBe(saved);
});
