import { RetinaImg } from 'quenby-component-kit';
import { Actions, Platform, localized, type Account, withDots } from 'quenby-exports';
import type { KeyboardEvent } from 'react';
import * as AccountCommands from '../account-commands';

interface AccountSwitcherProps {
  readonly accounts: readonly Account[];
  readonly sidebarAccountIds: readonly string[];
}

/** The way to another account, and to all that concerns accounts. */
export function AccountSwitcher({ accounts, sidebarAccountIds }: AccountSwitcherProps) {
  const openMenu = () =>
    Platform.menuBridge.popupTemplate([
      ...AccountCommands.menuTemplate(accounts, sidebarAccountIds, { clickHandlers: true }),
      { type: 'separator' },
      { label: withDots(localized('Add Account')), click: addAccount },
      { label: withDots(localized('Manage Accounts')), click: manageAccounts },
    ]);
  const pressKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    // The list has a shortcut on Enter.
    event.stopPropagation();
    openMenu();
  };
  return (
    <div
      className="account-switcher"
      role="button"
      tabIndex={0}
      aria-label={localized('Account switcher')}
      aria-haspopup="menu"
      onMouseDown={openMenu}
      onKeyDown={pressKey}
    >
      <RetinaImg
        name="account-switcher-dropdown.png"
        mode={RetinaImg.Mode.ContentDark}
        style={{ width: 13, height: 14 }}
      />
    </div>
  );
}

function addAccount() {
  Platform.ipcBridge.send('command', 'application:add-account');
}

function manageAccounts() {
  Actions.switchPreferencesTab('Accounts');
  Actions.openPreferences();
}
