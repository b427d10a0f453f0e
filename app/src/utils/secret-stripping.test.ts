import { expect, it } from 'vitest';
import { withoutSecrets } from './secret-stripping';

const account = { settings: { imap_password: 'hunter$&2', smtp_password: '', imap_port: 993 } };
const identity = { id: 'i1', token: 'tok-1' };

it.each([
  ['{"imap_password":"a\\"b","x":1}', '{"imap_password":"*********","x":1}'],
  [
    '{"refresh_token" : "r"} {"access_token":"a"}',
    '{"refresh_token" : "*********"} {"access_token":"*********"}',
  ],
  ['{"smtp_password":""}', '{"smtp_password":""}'],
  ['LOGIN ann hunter$&2; again hunter$&2', 'LOGIN ann *********; again *********'],
  ['Authorization: tok-1', 'Authorization: *********'],
  ['port 993', 'port 993'],
  ['', ''],
])('logs %j as %j', (text, logged) => {
  expect(withoutSecrets(text, { account, identity })).toBe(logged);
});
