/*
 * Offers a picker for the account's colour and a button that resets it. Picking only changes the
 * account under edit, as a picker can report many colours in a row, and leaving the picker saves
 * the last one.
 */
import { colorForAccount } from 'quenby-component-kit';
import { localized } from 'quenby-exports';
import { SettingsSection } from '../../settings-section';
import type { AccountUnderEdit } from './account-changes';

/** Marks the account's mail where several accounts are shown together. */
export function AccountColor({ account, change, save }: AccountUnderEdit) {
  // Names the picker too, which has no label element.
  const title = localized('Account Color');
  return (
    <SettingsSection title={title}>
      <div className="setting-controls">
        <input
          type="color"
          aria-label={title}
          value={account.color || colorForAccount(account.id)}
          onChange={event => change({ color: event.target.value })}
          onBlur={() => save()}
        />
        <button className="btn btn-small" onClick={() => save({ color: '' })}>
          {localized('Reset Account Color')}
        </button>
      </div>
    </SettingsSection>
  );
}
