import { expect, it, vi } from 'vitest';
import { seedAccounts } from './accounts';

const mailbox = (accountId: string) => ({
  accountId,
  emailAddress: `${accountId}@a.org`,
  displayName: '',
});

it.each([
  ['comes back to the list that was in view', ['a'], { perspective: 'inbox of a' }],
  ['shows a mailbox that has been added since', ['a', 'b'], {}],
])('%s', (_, ids, view) => {
  const settings: Record<string, any> = { accounts: [{ id: 'a', name: 'Ann' }] };
  const config = {
    get: (key: string) => settings[key],
    set: (key: string, value: unknown) => (settings[key] = value),
  };
  const savedState = { perspective: 'inbox of a' };
  vi.stubGlobal('AppEnv', { config, savedState });
  seedAccounts(ids.map(mailbox));
  expect(savedState).toEqual(view);
  expect(settings.accounts).toMatchObject(
    [{ id: 'a', name: 'Ann' }, { id: 'b' }].slice(0, ids.length),
  );
});
