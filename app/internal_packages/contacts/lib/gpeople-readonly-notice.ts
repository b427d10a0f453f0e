import { AccountStore, Platform, localized } from 'quenby-exports';

/** Who signed in to Google before then was not asked for the permission to change contacts. */
const CONTACTS_OAUTH_SCOPE_ADDED = 1581867440474;

/** Whether the account's contacts cannot be changed yet. Then the person has been told why. */
export function showGPeopleReadonlyNotice(accountId: string): boolean {
  const account = AccountStore.accountForId(accountId);
  if (account?.provider !== 'gmail') return false;
  if (Number(account.authedAt ?? 0) >= CONTACTS_OAUTH_SCOPE_ADDED) return false;
  void Platform.dialogBridge.showMessageBox({
    message: localized('Please re-authenticate with Google'),
    detail: localized(
      `To make changes to contacts in this account, you'll need to re-authorize Quenby to access your data.\n\nIn Quenby's main window, go to Preferences > Accounts, select this account, and click "Re-authenticate". You'll be prompted to give Quenby additional permission to update and delete your contacts.`,
    ),
    buttons: [localized('OK')],
    cancelId: 0,
  });
  return true;
}
