import { Platform, localized, type Account } from 'quenby-exports';
import { SettingsSection } from '../../settings-section';
import { reconnect } from './reconnect';

interface AccountOnServerProps {
  readonly account: Account;
}

/** How the account is reached, and this computer's copy of its mail. */
export function AccountOnServer({ account }: AccountOnServerProps) {
  const showContacts = () => Platform.ipcBridge.send('command', 'application:show-contacts', {});
  // Without the package the window would be empty.
  const hasContacts = AppEnv.packages.getPackageNamed('contacts') !== undefined;
  return (
    <>
      <SettingsSection title={localized('Account Settings')}>
        <div className="setting-controls">
          {hasContacts && (
            <button className="btn btn-small" onClick={showContacts}>
              {localized('Manage Contacts')}
            </button>
          )}
          <button className="btn btn-small" onClick={() => reconnect(account)}>
            {account.provider === 'gmail'
              ? localized('Re-authenticate...')
              : localized('Update Connection Settings...')}
          </button>
          {account.provider === 'office365' && (
            <button
              className="btn btn-small"
              onClick={() => reconnect(account, { o365SharedMailbox: true })}
            >
              {localized('Add Shared Mailbox...')}
            </button>
          )}
        </div>
      </SettingsSection>
      <SettingsSection title={localized('Local Data')}>
        <button
          className="btn btn-small"
          onClick={() => void AppEnv.drovanBridge.resetCacheForAccount(account)}
        >
          {localized('Rebuild Cache...')}
        </button>
      </SettingsSection>
    </>
  );
}
