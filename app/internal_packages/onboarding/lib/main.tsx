import { ComponentRegistry, WorkspaceStore } from 'quenby-exports';

/** Stands in for account setup, which nobody has built yet. */
function AccountSetup() {
  return <p style={{ textAlign: 'center' }}>Accounts cannot be set up yet.</p>;
}
AccountSetup.displayName = 'AccountSetup';

export function activate() {
  ComponentRegistry.register(AccountSetup, { location: WorkspaceStore.Location.Center });
  AppEnv.displayWindow();
}

export function deactivate() {
  ComponentRegistry.unregister(AccountSetup);
}
