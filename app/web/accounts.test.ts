import { afterEach, expect, it, vi } from 'vitest';
import { seedAccounts } from './accounts';

afterEach(() => vi.unstubAllGlobals());

const mailbox = (accountId: string) => ({
  accountId,
  emailAddress: `${accountId}@example.org`,
  displayName: accountId,
});

it('shows a mailbox that is new, and otherwise what was in view last', () => {
  const settings = new Map<string, any>();
  const config = {
    get: (key: string) => settings.get(key),
    set: (key: string, value: unknown) => settings.set(key, value),
  };
  const savedState = { perspective: 'Sent', sidebarAccountIds: ['ann'], columnWidths: {} };
  vi.stubGlobal('AppEnv', { config, savedState });
  settings.set('accounts', [{ id: 'ann', name: 'Ann Lee' }]);

  seedAccounts([mailbox('ann')]);
  expect(savedState).toMatchObject({ perspective: 'Sent', sidebarAccountIds: ['ann'] });
  seedAccounts([mailbox('ann'), mailbox('ben')]);
  expect(savedState).toEqual({ columnWidths: {} });
  expect(settings.get('accounts')).toMatchObject([{ name: 'Ann Lee' }, { name: 'ben' }]);
});
