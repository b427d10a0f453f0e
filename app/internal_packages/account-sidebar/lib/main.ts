import { ComponentRegistry, WorkspaceStore } from 'quenby-exports';
import { AccountSidebar } from './components/account-sidebar';

export function activate() {
  ComponentRegistry.register(AccountSidebar, { location: WorkspaceStore.Location.RootSidebar });
}

export function deactivate() {
  ComponentRegistry.unregister(AccountSidebar);
}
