import { expect, it, vi } from 'vitest';
import { keepNames } from './add-mailboxes';

vi.mock('../onboarding-actions', () => ({ OnboardingActions: {} }));
vi.mock('quenby-exports', () => ({
  AccountStore: {
    accounts: () => [
      { name: 'The office', emailAddress: 'Office@example.org' },
      { name: 'Ann', emailAddress: 'ann@example.org' },
    ],
  },
}));

it('keeps the names of whoever signs in anew', () => {
  const addresses = ['office@example.org', 'ann@example.org', 'ben@example.org'];
  const accounts = addresses.map(emailAddress => ({ emailAddress, name: 'Ben' }));
  keepNames(accounts as never);
  expect(accounts.map(({ name }) => name)).toEqual(['The office', 'Ann', 'Ben']);
});
