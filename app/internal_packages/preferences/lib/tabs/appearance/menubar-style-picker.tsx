/*
 * Offers three styles for window frame and menu as radio buttons, with a button below that starts
 * the app again. SettingChoices writes the pick to the config at once and reads the checked one
 * back from there, so no state is kept here. Picking does not relaunch by itself; the note says
 * that the windows follow only after that.
 */
import type { ConfigLike } from 'quenby-component-kit';
import { localized } from 'quenby-exports';
import { SettingsSection } from '../../settings-section';
import { startAgain } from '../start-again';
import { SettingChoices } from './setting-choices';

/** On Linux: who draws the frame of the windows, and where their menu is. */
export function MenubarStylePicker({ config }: { readonly config: ConfigLike }) {
  // Serves as the heading and, through aria-label, as the name of the radio group.
  const title = localized('Window Controls and Menus');
  return (
    <SettingsSection title={title}>
      <SettingChoices
        label={title}
        keyPath="core.workspace.menubarStyle"
        config={config}
        choices={[
          {
            value: 'default',
            label: localized('Default Window Controls and Menubar'),
          },
          {
            value: 'autohide',
            label: localized('Default Window Controls and Auto-hiding Menubar'),
            note: localized('(Requires supported window manager. Press `Alt` to show menu.)'),
          },
          {
            value: 'hamburger',
            label: localized('Custom Window Frame and Right-hand Menu'),
          },
        ]}
      />
      <div className="setting-controls">
        <div className="platform-note">{localized('Relaunch to apply window changes.')}</div>
        <button className="btn btn-small" onClick={startAgain}>
          {localized('Relaunch')}
        </button>
      </div>
    </SettingsSection>
  );
}
MenubarStylePicker.displayName = 'MenubarStylePicker';
