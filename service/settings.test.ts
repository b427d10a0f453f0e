import { expect, it } from 'vitest';
import { readSettings } from './settings';

it.each([
  ['http://mail.example.org', 'begins with https://'],
  // The client asks for its files at the top of the name.
  ['https://example.org/post', 'not a folder like /post'],
])('does not take %s as its public address', (address, reason) => {
  expect(() => readSettings({ address })).toThrow(reason);
});
