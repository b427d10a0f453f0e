/*
 * Draws a checkbox for each account and, under an expanded one, a checkbox for each of its folders
 * and labels. Nothing here stores access: what is checked is worked out from the map passed in,
 * and a click builds the next map and hands it to `onChange`. A box therefore moves only once the
 * caller passes that map back down. The rows themselves keep only whether they are expanded.
 */
import { AccountStore, CategoryStore, localized, type Account } from 'quenby-exports';
import { DisclosureTriangle, pressable } from 'quenby-component-kit';
import { useState } from 'react';
import { isAccessible, withAccountSwitched, withFolderSwitched } from './account-access';
import type { EnabledAccounts } from './mcp-settings';

interface PreferencesMcpAccountsProps {
  readonly enabledAccounts: EnabledAccounts;
  /**
   * Gets the whole next map, not just what has changed in it.
   */
  readonly onChange: (accounts: EnabledAccounts) => void;
}

/** Which accounts assistants may enter, and which folders and labels there. */
export function PreferencesMcpAccounts(props: PreferencesMcpAccountsProps) {
  return (
    <div className="mcp-accounts">
      {AccountStore.accounts().map(account => (
        <AccountRow key={account.id} account={account} {...props} />
      ))}
    </div>
  );
}
PreferencesMcpAccounts.displayName = 'PreferencesMcpAccounts';

interface AccountRowProps extends PreferencesMcpAccountsProps {
  readonly account: Account;
}

function AccountRow({ account, enabledAccounts, onChange }: AccountRowProps) {
  // Outlives closing the account: its folders vanish while it is not accessible, and are back as
  // soon as it is opened again.
  const [isExpanded, setIsExpanded] = useState(false);
  const { id: accountId, label, emailAddress } = account;
  // An empty map names nobody and yet opens all accounts, so the map alone cannot tell which there
  // are. Both switching functions get the ids from here.
  const allIds = AccountStore.accounts().map(({ id }) => id);
  const isOpen = isAccessible(enabledAccounts, accountId);
  // An account without an entry, as in the empty map, has nothing excluded, so all its folders are
  // checked.
  const excluded = enabledAccounts[accountId]?.excludedFolderIds ?? [];
  // Folders that are gone may still be named.
  const isMixed = isOpen && excluded.some(id => CategoryStore.byId(accountId, id));
  const name = label || emailAddress;
  const toggle = () => setIsExpanded(!isExpanded);
  return (
    <div className="mcp-account">
      <div className="account-header" onClick={toggle}>
        <input
          type="checkbox"
          aria-label={name}
          checked={isOpen}
          ref={box => {
            // This mark exists only as a property of the element, not as an attribute. React also
            // calls the ref with null when it lets go of the box.
            if (box) box.indeterminate = isMixed;
          }}
          onClick={event => event.stopPropagation()}
          onChange={() => onChange(withAccountSwitched(enabledAccounts, accountId, allIds))}
        />
        <div
          className="account-name"
          aria-expanded={isExpanded}
          {...pressable(event => {
            // The header around it toggles on a click too. Without this the row would open and
            // close again at once.
            event.stopPropagation();
            toggle();
          })}
        >
          <DisclosureTriangle visible collapsed={!isExpanded} />
          <span dir="auto">{name}</span>
          {name !== emailAddress && <span className="account-address">{emailAddress}</span>}
        </div>
      </div>
      {isExpanded && isOpen && (
        <FolderList
          accountId={accountId}
          excluded={excluded}
          onSwitch={folderId =>
            onChange(withFolderSwitched(enabledAccounts, { accountId, folderId }, allIds))
          }
        />
      )}
    </div>
  );
}

interface FolderListProps {
  readonly accountId: string;
  readonly excluded: readonly string[];
  /**
   * Called for checking and unchecking alike, so it says which folder, not which way.
   */
  readonly onSwitch: (folderId: string) => void;
}

function FolderList({ accountId, excluded, onSwitch }: FolderListProps) {
  const folders = CategoryStore.categories(accountId);
  return (
    <div className="account-folders">
      {folders.length === 0 && localized('No folders found')}
      {folders.map(({ id, displayName, name }) => (
        <label key={id} title={displayName || name}>
          <input type="checkbox" checked={!excluded.includes(id)} onChange={() => onSwitch(id)} />
          <span dir="auto">{displayName || name}</span>
        </label>
      ))}
    </div>
  );
}
