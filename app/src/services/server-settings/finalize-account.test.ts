import { expect, it, vi } from 'vitest';
import { Account } from '../../flux/models/account';
import { finalizeAndValidateAccount } from './finalize-account';

const { tried } = vi.hoisted(() => ({ tried: [] as unknown[] }));

vi.mock('../../flux/stores/identity-store', () => ({ IdentityStore: { identity: () => null } }));
vi.mock('../../drovan-process', () => ({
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

it('tidies up what was typed or found before it is tried', async () => {
  const account = new Account({
    emailAddress: 'ann@example.org',
    label: 'old@example.org',
    settings: { ...servers, imap_host: ' imap.example.org ', imap_port: '993' },
  });
  expect(await finalizeAndValidateAccount(account)).toBe(account);
  expect(tried).toEqual([account]);
  expect(account).toMatchObject({ id: '49d17e23', label: 'ann@example.org' });
  expect(account.settings).toMatchObject({ imap_host: 'imap.example.org', imap_port: 993 });
  expect(account.authedAt.getTime()).toBeGreaterThan(Date.now() - 60_000);
});
