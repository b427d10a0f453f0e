/*
 * Runs the form's submit step with looked-up servers and checks which settings reach connect. The
 * lookups are replaced by fixed answers, while the check for Proton and the bridge settings are
 * the real ones.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { Account } from '../../../../src/flux/models/account';
import { setOtherProvider } from '../setup-providers';
import { AccountBasicSettingsForm } from './account-basic-settings-form';

const domains = vi.hoisted(() => new Map<string, readonly string[]>());

vi.mock('quenby-component-kit', () => ({}));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/flux/models/account')),
  ...(await import('../../../../src/flux/announcement')),
  ...(await import('../../../../src/intl')),
  mxRecordsForDomain: async (domain: string) => domains.get(domain) ?? [],
  expandAccountWithCommonSettings: async (account: Account) => {
    const found = account.clone();
    Object.assign(found.settings, { imap_host: 'imap.found', smtp_host: 'smtp.found' });
    return found;
  },
}));

beforeEach(() => {
  // Without an existing account this is not a reconnection. "Other provider" has to be chosen, or
  // the mail hosts would not be asked for and the Proton check would be skipped.
  vi.stubGlobal('AppEnv', { getWindowProps: () => ({}) });
  setOtherProvider(true);
});

// Proton is known by the address, whatever its case, or by the domain's mail hosts, as for
// family.org. Then the local bridge replaces the servers that were found.
it.each([
  ['ann@example.org', 'imap.found', undefined],
  ['ann@Proton.me', '127.0.0.1', true],
  ['ann@family.org', '127.0.0.1', true],
])('connects %s by way of %s', async (emailAddress, host, isUnproven) => {
  domains.set('family.org', ['mail.protonmail.ch', 'mailsec.protonmail.ch']);
  const connect = vi.fn(async (_account: Account) => {});
  const settings = { imap_password: 'secret' };
  await AccountBasicSettingsForm.submit(
    new Account({ name: 'Ann', emailAddress, provider: 'imap', settings }),
    connect,
  );
  expect(connect.mock.calls[0]![0].settings).toMatchObject({
    ...{ imap_host: host, imap_password: 'secret' },
    ...(isUnproven && { smtp_host: host, imap_port: 1143, smtp_allow_insecure_ssl: true }),
  });
});
