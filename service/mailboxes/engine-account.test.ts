import { expect, it } from 'vitest';
import { readAccountLine } from '../../engine/account';
import { engineAccount } from './engine-account';

it.each([
  ['ann', false],
  ['ann@example.org*master', true],
])('looks for no calendars with a password that opens everybody’s mail: %s', (name, isMailOnly) => {
  const mailbox = { id: 'a', emailAddress: 'ann@example.org', displayName: 'Ann' };
  const account = engineAccount({ ...mailbox, settings: { imap_username: name } });
  expect(readAccountLine(JSON.stringify(account)).isMailOnly).toBe(isMailOnly);
});
