import { Platform, type Account } from 'quenby-exports';

/** Opens the setup window with what is known of the account. That window reads the passwords itself. */
export function reconnect(account: Account, more: object = {}): void {
  const existingAccountJSON = account.toJSON();
  Platform.ipcBridge.send('command', 'application:add-account', { existingAccountJSON, ...more });
}
