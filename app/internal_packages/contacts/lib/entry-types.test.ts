import { expect, it, vi } from 'vitest';
import { typeAsShown, typeAsStored } from './entry-types';

vi.mock('quenby-exports', () => ({
  localized: (text: string) => ({ 'Work [contact]': 'Arbeit' })[text] ?? text,
}));

it.each([
  ['Work', 'Arbeit', 'Work'],
  ['WORK', 'Arbeit', 'Work'],
  ['Boat', 'Boat', 'Boat'],
])('shows the type %j as %j, and stores it as %j', (type, shown, stored) => {
  expect(typeAsShown(type)).toBe(shown);
  expect(typeAsStored(shown)).toBe(stored);
});
