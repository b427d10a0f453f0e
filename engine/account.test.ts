import { expect, it } from 'vitest';
import { readAccountLine } from './account';

it.each([
  ['imap.gmail.com', 'abcd efgh ijkl mnop', 'abcdefghijklmnop'],
  ['imap.gmail.com', 'four long word more', 'fourlongwordmore'],
  ['imap.gmail.com', 'my own pass phrase', 'my own pass phrase'],
  ['imap.example.org', 'abcd efgh ijkl mnop', 'abcd efgh ijkl mnop'],
])('signs in at %s with %j as %j', (imap_host, imap_password, password) => {
  const settings = { imap_host, imap_password };
  const line = JSON.stringify({ id: 'a', emailAddress: 'ann@example.org', settings });
  expect(readAccountLine(line).imap.password).toBe(password);
});
