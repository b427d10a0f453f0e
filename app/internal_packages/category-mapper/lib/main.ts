/*
 * Adds the Folders tab to the preferences on activation, and removes it by the same id on
 * deactivation.
 */
import { PreferencesUIStore, localized } from 'quenby-exports';

const TAB_ID = 'Folders';

export function activate(): void {
  PreferencesUIStore.registerPreferencesTab(
    new PreferencesUIStore.TabItem({
      tabId: TAB_ID,
      displayName: localized('Folders'),
      // Loaded only when the component is asked for.
      componentClassFn: () => require('./preferences-category-mapper').PreferencesCategoryMapper,
    }),
  );
}

export function deactivate(): void {
  PreferencesUIStore.unregisterPreferencesTab(TAB_ID);
}
