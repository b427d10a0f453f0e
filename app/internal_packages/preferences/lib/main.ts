/*
 * Wires the preferences into the app on activation: the tabs first, then a sheet, then the view
 * for it.
 */
import { ComponentRegistry, PreferencesUIStore, WorkspaceStore } from 'quenby-exports';
import { PreferencesRoot } from './preferences-root';
import { ownTabs } from './own-tabs';

export function activate(): void {
  for (const tab of ownTabs()) PreferencesUIStore.registerPreferencesTab(tab);
  // All three layouts share this one column, and the location below bears its name.
  const columns = ['Preferences'];
  WorkspaceStore.defineSheet(
    'Preferences',
    {},
    { list: columns, split: columns, splitVertical: columns },
  );
  ComponentRegistry.register(PreferencesRoot, { location: WorkspaceStore.Location.Preferences });
}

export function deactivate(): void {}

export function serialize(): void {}
