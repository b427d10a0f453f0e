/*
 * Adds signatures to the app as a composer extension, a tab in the preferences and a dropdown
 * beside the sender; `deactivate` takes the same three away.
 */
import {
  ComponentRegistry,
  ExtensionRegistry,
  PreferencesUIStore,
  localized,
} from 'quenby-exports';
import { SignatureComposerDropdown } from './signature-composer-dropdown';
import { SignatureComposerExtension } from './signature-composer-extension';

const TAB_ID = 'Signatures';

export function activate(): void {
  const tab = new PreferencesUIStore.TabItem({
    tabId: TAB_ID,
    displayName: localized('Signatures'),
    // The `require` runs when this function is called, so activation itself does not load the
    // page.
    componentClassFn: () => require('./preferences-signatures').PreferencesSignatures,
  });
  ExtensionRegistry.Composer.register(SignatureComposerExtension);
  PreferencesUIStore.registerPreferencesTab(tab);
  ComponentRegistry.register(SignatureComposerDropdown, { role: 'Composer:FromFieldComponents' });
}

export function deactivate(): void {
  ExtensionRegistry.Composer.unregister(SignatureComposerExtension);
  PreferencesUIStore.unregisterPreferencesTab(TAB_ID);
  ComponentRegistry.unregister(SignatureComposerDropdown);
}

export function serialize(): object {
  return {};
}
