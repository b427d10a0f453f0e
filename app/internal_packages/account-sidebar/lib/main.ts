import { ComponentRegistry, WorkspaceStore } from 'quenby-exports';
import { AccountSidebar } from './components/account-sidebar';
import { activateMboxExportRunner, deactivateMboxExportRunner } from './mbox-export-runner';

export function activate() {
  ComponentRegistry.register(AccountSidebar, { location: WorkspaceStore.Location.RootSidebar });
  activateMboxExportRunner();
}

export function deactivate() {
  deactivateMboxExportRunner();
  ComponentRegistry.unregister(AccountSidebar);
}
