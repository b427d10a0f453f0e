// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { installHubForAccounts } from '../../../../testing/client-hub';
import { removeRendered, render } from '../../../../testing/render';
import { Account } from '../../../src/flux/models/account';
import { ScopedFromField } from './account-contact-field';
import type { Draft, DraftProps } from './draft-props';

/**
 * Hoisted because vi.mock is moved above the other statements. The array starts empty, and the
 * mocked store looks into it only when it is called, so the test can fill it later.
 */
const accounts = vi.hoisted(() => [] as Account[]);
vi.mock('quenby-exports', () => ({
  AccountStore: {
    accounts: () => accounts,
    accountForId: (id: string) => accounts.find(account => account.id === id),
    // Without an account for the sender no colour is found, so the entries are drawn without a
    // border.
    accountForSender: () => undefined,
    aliasesFor: () =>
      accounts.flatMap(account => [
        account.me(),
        ...account.aliases.map(alias => account.meUsingAlias(alias)),
      ]),
  },
  localized: (text: string) => text,
  withColon: (text: string) => text,
}));
vi.mock('quenby-component-kit', () => ({
  // The dropdown is replaced by its menu and the menu by plain list items, so the choices can be
  // read without opening anything.
  ButtonDropdown: ({ menu }: any) => menu,
  InjectedComponentSet: () => null,
  Menu: ({ items, itemKey, itemContent }: any) =>
    items.map((item: unknown) => <li key={itemKey(item)}>{itemContent(item)}</li>),
  useStores: (_: unknown, read: () => unknown) => read(),
}));
afterEach(removeRendered);

it('tells apart from which account an address is used that several have', () => {
  // The work address is an alias in Home and the main address of Work, so both of its entries
  // carry their account's label. The home address occurs once and gets none.
  const [home, work] = ['ann@home.example', 'ann@work.example'] as const;
  accounts.push(
    new Account({ id: 'a', label: 'Home', emailAddress: home, name: 'Ann', aliases: [work] }),
    new Account({ id: 'b', label: 'Work', emailAddress: work, name: 'Ann' }),
  );
  installHubForAccounts(accounts);
  const props = { draft: { accountId: 'a' } as Draft } as DraftProps;
  const { container } = render(
    <ScopedFromField {...props} value={accounts[0]!.me()} onChange={() => {}} />,
  );
  expect([...container.querySelectorAll('li')].map(({ textContent }) => textContent)).toEqual([
    `Ann <${home}>`,
    `${work} (Home)`,
    `Ann <${work}> (Work)`,
  ]);
});
