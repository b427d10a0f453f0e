/*
 * Starts and stops the server's store with the package, and adds and removes its tab in the
 * preferences.
 */
import { PreferencesUIStore, localized } from 'quenby-exports';
import { McpServerManagerStore } from './mcp-server-manager';

const TAB_ID = 'MCP';

export function activate(): void {
  // Other windows get the tab but do not start the store.
  if (AppEnv.isMainWindow()) McpServerManagerStore.activate();
  PreferencesUIStore.registerPreferencesTab(
    new PreferencesUIStore.TabItem({
      tabId: TAB_ID,
      displayName: localized('MCP Server'),
      order: 10,
      // Loads the page's code only when the tab's component is asked for.
      componentClassFn: () => require('./preferences-mcp').PreferencesMcp,
    }),
  );
}

export function deactivate(): void {
  McpServerManagerStore.deactivate();
  PreferencesUIStore.unregisterPreferencesTab(TAB_ID);
}

export function serialize(): object {
  return {};
}
