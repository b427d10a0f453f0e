import { expect, it, vi } from 'vitest';
import { settleNames } from './add-mailboxes';

const { updateAccount } = vi.hoisted(() => ({ updateAccount: vi.fn() }));
vi.mock('../onboarding-actions', () => ({ OnboardingActions: {} }));
vi.mock('quenby-exports', () => ({
  Actions: { updateAccount },
  AccountStore: {
    accounts: () => [
      { id: 'office', name: 'The office', emailAddress: 'Office@example.org', isHosted: true },
      { id: 'own', name: 'Ann', emailAddress: 'ann@example.org' },
    ],
  },
  KestovaMailboxes: { isSetUpByService: (account: { isHosted?: true }) => account.isHosted },
}));

it.each([
  ['keeps the names of whoever signs in anew', true, ['The office', 'Ann', 'Ben'], []],
  ['lets nobody write under names of whoever was here', false, ['Ben', 'Ben', 'Ben'], ['office']],
])('%s', (_case, isSamePerson, names, cleared) => {
  const addresses = ['office@example.org', 'ann@example.org', 'ben@example.org'];
  const accounts = addresses.map(emailAddress => ({ emailAddress, name: 'Ben' }));
  updateAccount.mockClear();
  settleNames(accounts as never, isSamePerson);
  expect(accounts.map(({ name }) => name)).toEqual(names);
  expect(updateAccount.mock.calls).toEqual(
    cleared.map(id => [id, { aliases: [], defaultAlias: null }]),
  );
});
