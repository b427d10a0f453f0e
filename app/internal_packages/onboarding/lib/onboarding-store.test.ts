import { beforeEach, expect, it, vi } from 'vitest';
import { Account } from '../../../src/flux/models/account';
import { firstPage } from './first-page';
import { OnboardingActions } from './onboarding-actions';
import { OnboardingStore } from './onboarding-store';

const client = vi.hoisted(() => {
  const told: unknown[] = [];
  const tell = (...news: unknown[]) => void told.push(news);
  Object.assign(globalThis, {
    AppEnv: {
      getWindowProps: () => ({}),
      displayWindow() {},
      reportError() {},
      showErrorDialog: ({ title }: { title: string }) => tell(title),
    },
  });
  return { told, tell, accounts: [] as object[], isFull: false };
});

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/flux/models/account')),
  ...(await import('../../../src/flux/announcement')),
  ...(await import('../../../src/intl')),
  ...(await import('../../../src/config/service-addresses')),
  IdentityStore: { identity: () => null },
  KestovaMailboxes: await import('../../../src/services/hosted-mailboxes/is-kestova-hosted'),
  AccountStore: {
    accounts: () => client.accounts,
    async addAccount(account: object) {
      if (client.isFull) throw new Error('The disk is full');
      client.accounts.push(account);
    },
  },
  Platform: { ipcBridge: { send: client.tell } },
}));

const account = new Account({ emailAddress: 'ann@example.org', provider: 'imap' });

/** As the forms do when the account has proved to work. */
const add = () => {
  OnboardingActions.moveToPage('account-onboarding-success');
  OnboardingActions.finishAndAddAccount(account);
};

beforeEach(() => {
  client.told.length = 0;
  client.isFull = false;
});

it('goes back to the form when the account cannot be stored', async () => {
  client.isFull = true;
  add();
  await vi.waitFor(() => expect(client.told).toEqual([['Unable to Add Account']]));
  expect(OnboardingStore.page()).toBe('account-settings');
  expect(OnboardingStore.pageDepth()).toBe(1);
});

it('asks for preferences after the first account, and hands over to the mail after others', async () => {
  add();
  await vi.waitFor(() => expect(OnboardingStore.page()).toBe('initial-preferences'));
  expect(client.told).toEqual([]);
  vi.useFakeTimers();
  add();
  await vi.advanceTimersByTimeAsync(2000);
  expect(client.told).toEqual([]);
  await vi.advanceTimersByTimeAsync(100);
  expect(client.told).toEqual([['account-setup-successful']]);
  expect(OnboardingStore.page()).toBe('account-onboarding-success');
  vi.useRealTimers();
});

const existing = (provider: string, imap_host?: string) =>
  new Account({ emailAddress: 'ann@example.org', provider, settings: { imap_host } });

it.each([
  // who it is, where they begin without a hosted service, and where with one
  ['a newcomer', {}, 'account-settings', 'welcome'],
  ['a newcomer who is signed in', { hasIdentity: true }, 'account-settings', 'kestova-mailboxes'],
  [
    'a further account',
    { addingAccount: true, hasIdentity: true, hasAccounts: true },
    'account-settings',
    'kestova-sign-in',
  ],
  [
    'an account with servers of its own',
    { existingAccount: existing('imap', 'imap.example.org'), hasAccounts: true },
    'account-settings account-settings-imap',
    'account-settings account-settings-imap',
  ],
  [
    'a mailbox of the hosted service',
    { existingAccount: existing('imap', 'MAIL.kestova.example'), hasAccounts: true },
    'account-settings',
    'kestova-sign-in',
  ],
  [
    'an account of a known provider',
    { existingAccount: existing('gmail'), hasAccounts: true },
    'account-settings',
    'account-settings',
  ],
])('begins for %s where there is something to do', (_case, start, alone, withService) => {
  const pages = (hasService: boolean) =>
    firstPage({ hasIdentity: false, hasAccounts: false, ...start, hasService }).join(' ');
  expect([pages(false), pages(true)]).toEqual([alone, withService]);
});
