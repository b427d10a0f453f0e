/*
 * Checks how an account gets its id and how its settings are tidied before the connection test.
 * The mock supplies the real content-key functions, no identity, and a process whose test succeeds
 * and records the account it was given.
 */
import { expect, it, vi } from 'vitest';
import { Account } from '../../../../src/flux/models/account';
import { finalizeAndValidateAccount, idForAccount } from './finalize-account';

/**
 * The mock is moved above the imports when the file runs, so the list it shares with the tests has
 * to be created by vi.hoisted.
 */
const { tried } = vi.hoisted(() => ({ tried: [] as unknown[] }));

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/services/content-key')),
  IdentityStore: { identity: () => null },
  DrovanProcess: class {
    account: unknown;
    async test() {
      tried.push(this.account);
    }
  },
}));

const servers = {
  imap_username: 'ann',
  imap_host: 'imap.example.org',
  smtp_username: 'ann',
  smtp_host: 'smtp.example.org',
};

it('keeps the id of a mailbox as long as it is the same one', async () => {
  const id = await idForAccount('ann@example.org', servers);
  // Written out rather than computed, so that a changed way of deriving ids fails here.
  expect(id).toBe('49d17e23');
  const others = { imap_port: 143, imap_password: 'new', smtp_host: servers.smtp_host };
  // Port, password and the order of the keys differ, and none of them may count.
  expect(await idForAccount('ann@example.org', { ...others, ...servers })).toBe(id);
  expect(await idForAccount('ann@example.org', { ...servers, imap_host: 'x' })).not.toBe(id);
});

it('tidies up what was typed or found before it is tried', async () => {
  const account = new Account({
    emailAddress: 'ann@example.org',
    label: 'old@example.org',
    settings: { ...servers, imap_host: ' imap.example.org ', imap_port: '993' },
  });
  // The very same object comes back: the account is changed in place.
  expect(await finalizeAndValidateAccount(account)).toBe(account);
  expect(tried).toEqual([account]);
  // The same id as above although the host was given with spaces, so these must not reach the id.
  expect(account).toMatchObject({ id: '49d17e23', label: 'ann@example.org' });
  expect(account.settings).toMatchObject({ imap_host: 'imap.example.org', imap_port: 993 });
  expect(account.authedAt.getTime()).toBeGreaterThan(Date.now() - 60_000);
});
