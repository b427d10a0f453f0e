import { Platform, localized, type Account } from 'quenby-exports';
import { SettingsSection } from '../../settings-section';
import { useAccountUnderEdit, type AccountChanges } from './account-changes';
import { AccountColor } from './account-color';
import { AccountOnServer } from './account-on-server';
import { Aliases } from './aliases';
import { AlwaysOnToggle } from './always-on-toggle';
import { AutoaddressControl } from './autoaddress-control';
import { SyncErrorBlock } from './sync-error-block';

interface PreferencesAccountDetailsProps {
  readonly account: Account;
  readonly onAccountUpdated: (account: Account, changes: AccountChanges) => void;
}

/** Shows one account for as long as it is there: another one needs another key. */
export function PreferencesAccountDetails(props: PreferencesAccountDetailsProps) {
  const edited = useAccountUnderEdit(props.account, props.onAccountUpdated);
  const { account, change, save } = edited;
  const isDesktop = !Platform.isBrowser();
  const textField = (field: 'label' | 'name', title: string) => (
    <SettingsSection title={title}>
      <input
        type="text"
        aria-label={title}
        dir="auto"
        value={account[field]}
        onChange={event => change({ [field]: event.target.value })}
        onBlur={() => save()}
      />
    </SettingsSection>
  );
  return (
    <div className="account-details">
      {isDesktop && <SyncErrorBlock account={account} />}
      {textField('label', localized('Account Label'))}
      {textField('name', localized('Sender Name'))}
      <SettingsSection title={localized('Automatic CC / BCC')}>
        <AutoaddressControl
          autoaddress={account.autoaddress}
          onChange={autoaddress => change({ autoaddress })}
          onLeave={() => save()}
        />
      </SettingsSection>
      <Aliases account={account} save={save} />
      <AccountColor {...edited} />
      {isDesktop ? (
        <AccountOnServer account={account} />
      ) : (
        <SettingsSection title={localized('Sync')}>
          <AlwaysOnToggle accountId={account.id} />
        </SettingsSection>
      )}
    </div>
  );
}
PreferencesAccountDetails.displayName = 'PreferencesAccountDetails';
