import { expect, it } from 'vitest';
import { avatarFor } from './avatar';

it.each([
  ['Ann Maria Lee', 'ann@example.com', 'AL'],
  ['ann', 'ann@example.com', 'A'],
  ['', 'zoe@example.com', 'Z'],
  ['   ', 'zoe@example.com', ''],
  [undefined, undefined, '?'],
  ['ß x', '', 'SSX'],
  ['🌻 Sunny 🦊', '', '🌻🦊'],
])('draws the initials of %j <%s>', (name, email, initials) => {
  expect(avatarFor(name, email).initials).toBe(initials);
});

it('gives an address its colour, whatever the name', () => {
  expect(
    [avatarFor('abc', ''), avatarFor('a', ''), avatarFor('', '')].map(({ hue }) => hue),
  ).toEqual([210, 190, 210]);
  expect(avatarFor('Ann', 'a@b.c').hue).toBe(avatarFor('Shop', 'A@B.C').hue);
});
