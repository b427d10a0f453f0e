/*
 * Hooks the template feature into the app when the package is activated: a button and a footer for
 * the composer, a tab in the preferences and a composer extension. Deactivating takes back the
 * same four registrations, so a new one in either function needs its counterpart in the other.
 */
import {
  ComponentRegistry,
  ExtensionRegistry,
  PreferencesUIStore,
  localized,
} from 'quenby-exports';
import { TemplatePicker } from './template-picker';
import { TemplateStatusBar } from './template-status-bar';
import { TemplatesComposerExtension } from './templates-composer-extension';

/**
 * TemplateStore switches to this tab with the same literal text, so both have to change together.
 */
const TAB_ID = 'Templates';

export function activate(): void {
  ComponentRegistry.register(TemplatePicker, { role: 'Composer:ActionButton' });
  ComponentRegistry.register(TemplateStatusBar, { role: 'Composer:Footer' });
  PreferencesUIStore.registerPreferencesTab(
    new PreferencesUIStore.TabItem({
      tabId: TAB_ID,
      displayName: localized('Templates'),
      // The page's module is loaded when this function is called, not along with this one.
      componentClassFn: () => require('./preferences-templates').PreferencesTemplates,
    }),
  );
  ExtensionRegistry.Composer.register(TemplatesComposerExtension);
}

export function deactivate(): void {
  ComponentRegistry.unregister(TemplatePicker);
  ComponentRegistry.unregister(TemplateStatusBar);
  PreferencesUIStore.unregisterPreferencesTab(TAB_ID);
  ExtensionRegistry.Composer.unregister(TemplatesComposerExtension);
}

export function serialize(): void {}
