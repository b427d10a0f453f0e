/*
 * Lets the person say how bright the tray is, so that fitting icons can be used. SettingChoices
 * stores the pick under core.workspace.traySystemTheme and checks the one found there. The values
 * name the background and not the icon: 'dark' stands for a dark tray, which takes light icons, as
 * the notes under the choices say.
 */
import type { ConfigLike } from 'quenby-component-kit';
import { localized } from 'quenby-exports';
import { SettingsSection } from '../../settings-section';
import { SettingChoices } from './setting-choices';

/** On Linux, where no panel tells how bright it is. */
export function TrayIconThemePicker({ config }: { readonly config: ConfigLike }) {
  const title = localized('Tray icon theme');
  return (
    <SettingsSection title={title}>
      <SettingChoices
        label={title}
        keyPath="core.workspace.traySystemTheme"
        config={config}
        choices={[
          {
            value: 'automatic',
            label: localized('Automatic'),
            note: localized(
              '(Detect from system theme. On GNOME/Unity, assumes a dark tray background.)',
            ),
          },
          {
            value: 'light',
            label: localized('Light tray background'),
            note: localized('(Use dark icons for a light tray.)'),
          },
          {
            value: 'dark',
            label: localized('Dark tray background'),
            note: localized('(Use light icons for a dark tray.)'),
          },
        ]}
      />
    </SettingsSection>
  );
}
TrayIconThemePicker.displayName = 'TrayIconThemePicker';
