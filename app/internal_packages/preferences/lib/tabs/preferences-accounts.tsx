/*
 * Lists the person's accounts beside the details of the selected one, with the settings of the
 * unified inbox below. The store supplies the accounts, and changes go out as actions, so the page
 * itself holds nothing but the selected id. Removal is the exception: it is awaited, because its
 * answer decides about the selection.
 */
import { AddMailboxPicker, useStores } from 'quenby-component-kit';
import { AccountStore, Actions, Platform, type Account } from 'quenby-exports';
import { useState } from 'react';
import { PreferencesAccountDetails } from './accounts/account-details';
import { PreferencesAccountList } from './accounts/account-list';
import { useAddAccount } from './accounts/add-account';
import { UnifiedInboxSettings } from './accounts/unified-inbox-settings';
import { WebMailboxesNote } from './accounts/web-mailboxes-note';
import { removeAccount } from './local-data';
import type { SettingsPageProps } from './settings-page';

/** The person's mail accounts, and everything about the one that is selected. */
export function PreferencesAccounts({ config }: SettingsPageProps) {
  const accounts = useStores([AccountStore], () => AccountStore.accounts());
  const [selectedId, setSelectedId] = useState<string>();
  // The first account serves until one is chosen, and again when the chosen one has disappeared.
  // Without accounts the details are left out.
  const selected = accounts.find(({ id }) => id === selectedId) ?? accounts[0];
  const addAccount = useAddAccount();
  // A falsy answer means that the account stays, and it is selected again. After a removal the
  // selection is left as it is.
  const remove = async (account: Account) => {
    // The list has selected another one meanwhile, which the next press would remove.
    if (!(await removeAccount(account))) setSelectedId(account.id);
  };
  return (
    <div className="container-accounts">
      <div className="accounts-content">
        <PreferencesAccountList
          accounts={accounts}
          selected={selected}
          onAddAccount={addAccount}
          onSelectAccount={({ id }) => setSelectedId(id)}
          onReorderAccount={({ id }, _start, end) => Actions.reorderAccount(id, end)}
          onRemoveAccount={remove}
        />
        {selected && (
          <PreferencesAccountDetails
            key={selected.id}
            account={selected}
            onAccountUpdated={({ id }, changes) => Actions.updateAccount(id, changes)}
          />
        )}
      </div>
      <AddMailboxPicker />
      {Platform.isBrowser() && <WebMailboxesNote />}
      <div className="unified-inbox">
        <UnifiedInboxSettings config={config} />
      </div>
    </div>
  );
}
PreferencesAccounts.displayName = 'PreferencesAccounts';
