/*
 * Runs followService over three accounts and expects a single update, for the one marked mail_only
 * that still has another host.
 */
import { afterEach, expect, it, vi } from 'vitest';
import type { Account } from '../../flux/models/account';

const { updateAccount } = vi.hoisted(() => ({ updateAccount: vi.fn() }));
vi.mock('../../flux/actions', () => ({ Actions: { updateAccount } }));
afterEach(() => vi.unstubAllEnvs());

it('follows the service to a public address, with its own accounts alone', async () => {
  vi.stubEnv('QUENBY_SERVICE', 'https://mail.example.org');
  // Imported only after the stub, so that modules first loaded here see the address.
  const { followService } = await import('./follow-service');
  const account = (id: string, imap_host: string, more = {}) =>
    ({ id, settings: { imap_host, imap_port: 993, ...more } }) as Account;
  // The second already has the service's host and port 993, and the third lacks mail_only, so both
  // are passed over.
  followService([
    account('moved', 'localhost', { imap_port: 5993, imap_username: 'ann', mail_only: true }),
    account('there', 'link.mail.example.org', { mail_only: true }),
    account('by hand', 'localhost'),
  ]);
  expect(updateAccount).toHaveBeenCalledOnce();
  // The username comes from the account's old settings, over which the new ones are spread.
  const there = { imap_host: 'link.mail.example.org', imap_port: 993, imap_username: 'ann' };
  expect(updateAccount).toHaveBeenCalledWith('moved', {
    settings: expect.objectContaining({ ...there, imap_allow_insecure_ssl: false }),
    authedAt: expect.any(Date),
  });
});
