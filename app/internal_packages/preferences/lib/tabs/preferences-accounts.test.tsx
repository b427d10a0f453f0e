// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../../testing/render';
import { Account } from '../../../../src/flux/models/account';
import { PreferencesAccounts } from './preferences-accounts';

/**
 * Resolves to false, as when the person declines the removal.
 */
const { removeAccount } = vi.hoisted(() => ({ removeAccount: vi.fn(async () => false) }));
vi.mock('./local-data', () => ({ removeAccount }));
// Stands in for the details and prints the id of its account, so the test can read which one is
// selected.
vi.mock('./accounts/account-details', () => ({
  PreferencesAccountDetails: ({ account }: { account: Account }) => <output>{account.id}</output>,
}));
vi.mock('quenby-component-kit', async () => ({
  AddMailboxPicker: () => null,
  ...(await import('../../../../src/components/use-stores')),
  ...(await import('../../../../src/components/editable-list')),
  ...(await import('../../../../src/components/retina-img')),
}));
// The store returns the accounts from a closure that runs at render time, so the constant may be
// defined further down.
vi.mock('quenby-exports', () => ({
  localized: (text: string) => text,
  Platform: { isBrowser: () => false },
  AccountStore: { listen: () => () => {}, accounts: () => accounts, accountIds: () => [] },
}));
const accounts = ['ann', 'ben'].map(
  id => new Account({ id, emailAddress: `${id}@example.org` } as never),
);
// The page needs the program's command registry, and jsdom has no ResizeObserver. Both stubs do
// nothing except let the components mount and unmount.
beforeEach(() => {
  vi.stubGlobal('AppEnv', { commands: { add: () => ({ dispose() {} }) } });
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
});
afterEach(() => {
  removeRendered();
  vi.unstubAllGlobals();
});

// Nothing has been chosen at first, so ann is selected as the first account. Pressing Delete asks
// about her, and she has to be selected still after the answer is no.
it('keeps the account selected that the person decides not to remove', async () => {
  const { container } = render(<PreferencesAccounts {...({ config: { get() {} } } as any)} />);
  const remove = container.querySelector<HTMLElement>('[aria-label=Delete]')!;
  await act(async () => remove.click());
  expect(removeAccount).toHaveBeenCalledWith(accounts[0]);
  expect(container.querySelector('output')!.textContent).toBe('ann');
});
