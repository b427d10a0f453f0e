/*
 * Puts together the settings for how the program looks and picks them by platform. The mode and
 * the scale are offered everywhere. The desktop adds themes and the style of the tray icon, a
 * browser has a theme switch of its own, and Linux gets pickers for the menu bar and the tray
 * icon's theme.
 */
import { Platform } from 'quenby-exports';
import { AppearanceModeSwitch } from './appearance/appearance-mode-switch';
import { AppearanceScaleSlider } from './appearance/appearance-scale-slider';
import { BrowserThemeSwitch } from './appearance/browser-theme-switch';
import { MenubarStylePicker } from './appearance/menubar-style-picker';
import { ThemeSection } from './appearance/theme-section';
import { TrayIconStylePicker } from './appearance/tray-icon-style-picker';
import { TrayIconThemePicker } from './appearance/tray-icon-theme-picker';
import type { SettingsPageProps } from './settings-page';

/** How the program looks. */
export function PreferencesAppearance({ config, configSchema }: SettingsPageProps) {
  // Whatever is not a browser counts as desktop, Linux included, so Linux shows both tray pickers.
  const isDesktop = !Platform.isBrowser();
  return (
    <div className="container-appearance">
      <AppearanceModeSwitch config={config} />
      {isDesktop ? (
        <ThemeSection config={config} configSchema={configSchema} />
      ) : (
        <BrowserThemeSwitch />
      )}
      {Platform.isLinux() && <MenubarStylePicker config={config} />}
      <AppearanceScaleSlider config={config} />
      {isDesktop && <TrayIconStylePicker config={config} />}
      {Platform.isLinux() && <TrayIconThemePicker config={config} />}
    </div>
  );
}
PreferencesAppearance.displayName = 'PreferencesAppearance';
