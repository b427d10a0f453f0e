import { expect, it } from 'vitest';
import { idForAccount } from './account-id';

const servers = {
  imap_username: 'ann',
  imap_host: 'imap.example.org',
  smtp_username: 'ann',
  smtp_host: 'smtp.example.org',
};

it('keeps the id of a mailbox as long as it is the same one', async () => {
  const id = await idForAccount('ann@example.org', servers);
  expect(id).toBe('49d17e23');
  const others = { imap_port: 143, imap_password: 'new', smtp_host: servers.smtp_host };
  expect(await idForAccount('ann@example.org', { ...others, ...servers })).toBe(id);
  expect(await idForAccount('ann@example.org', { ...servers, imap_host: 'x' })).not.toBe(id);
});
