import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';

let page: PageInProcess;
let Actions: typeof import('../actions').Actions;
let AccountGroupStore: typeof import('./account-group-store').AccountGroupStore;
let AccountStore: typeof import('./account-store').AccountStore;

const account = (id: string) => ({ id, emailAddress: `${id}@Example.org`, __cls: 'Account' });
const group = (name: string, accountIds: string[], more = {}) => ({
  ...{ id: name, name, accountIds, color: '', displayStyle: 'normal', ...more },
});

beforeEach(async () => {
  vi.resetModules();
  page = await PageInProcess.open({
    windowType: 'thread-popout',
    settings: {
      accounts: ['a', 'b', 'c'].map(account),
      accountGroups: [group('Work', ['a', 'b']), group('Home', ['b', 'c'])],
    },
  });
  ({ Actions } = await import('../actions'));
  ({ AccountStore } = await import('./account-store'));
  ({ AccountGroupStore } = await import('./account-group-store'));
});
afterEach(() => page.close());
afterAll(removePagePrograms);

const members = () =>
  Object.fromEntries(AccountGroupStore.groups().map(({ name, accountIds }) => [name, accountIds]));
const stored = () => page.configOfWindow().get('accountGroups');

it('keeps each account in one group, and each name for one', () => {
  expect(members()).toEqual({ Work: ['a', 'b'], Home: ['c'] });
  Actions.createAccountGroup({ name: 'WORK', accountIds: ['c'] });
  Actions.createAccountGroup({ name: 'Club', accountIds: ['b', 'b'] });
  expect(members()).toEqual({ Work: ['a'], Home: ['c'], Club: ['b'] });
  Actions.updateAccountGroup({ id: 'Home', name: 'club', color: 'red', accountIds: ['c', 'a'] });
  expect(members()).toEqual({ Work: [], Home: ['c', 'a'], Club: ['b'] });
  expect(AccountGroupStore.groupForId('Home')).toMatchObject({ color: 'red' });
  Actions.updateAccountGroup({ id: 'gone', accountIds: ['c'] });
  Actions.reorderAccountGroup({ id: 'Home', newIdx: 9 });
  Actions.deleteAccountGroup({ id: 'Work' });
  expect(Object.entries(members())).toEqual([
    ['Club', ['b']],
    ['Home', ['c', 'a']],
  ]);
  expect(stored()).toEqual(AccountGroupStore.groups());
});

it('finds members when their accounts are added, and lets go of removed ones', () => {
  const triggered = vi.fn();
  AccountGroupStore.listen(triggered);
  const memberEmails = ['d@example.org', 'c@example.org', 'e@example.org'];
  page.config.set('accountGroups', [group('Work', ['b']), group('Club', ['c'], { memberEmails })]);
  expect(triggered).toHaveBeenCalledOnce();

  page.config.set('accounts', ['a', 'c', 'd'].map(account));
  page.config.set('accountsVersion', 1);
  expect(AccountStore.accountIds()).toEqual(['a', 'c', 'd']);
  expect(members()).toEqual({ Work: [], Club: ['c', 'd'] });
  expect(stored()[1]).toMatchObject({ accountIds: ['c', 'd'], memberEmails: ['e@example.org'] });
  expect(triggered).toHaveBeenCalledTimes(2);

  page.config.set('accounts', []);
  page.config.set('accountsVersion', 2);
  expect(members()).toEqual({ Work: [], Club: ['c', 'd'] });
});
