import { localized } from 'quenby-exports';
import { SettingsSection } from '../settings-section';
import { resetAccountsAndSettings, resetCache } from './local-data';

/** The ways back to a fresh start. */
export function LocalDataSection() {
  return (
    <SettingsSection title={localized('Local Data')}>
      <div className="setting-controls">
        <button className="btn btn-small" onClick={resetCache}>
          {localized('Reset Cache')}
        </button>
        <button className="btn btn-small btn-danger-outline" onClick={resetAccountsAndSettings}>
          {localized('Reset Accounts and Settings')}
        </button>
      </div>
    </SettingsSection>
  );
}
LocalDataSection.displayName = 'LocalDataSection';
