/*
 * Shows the keyboard shortcuts in two columns and lets the person choose the set they come from.
 * The bindings are read from the keymaps of the program and read again after each reload, then
 * handed down to the single commands. On the desktop, shortcuts can be edited, reset and opened as
 * a file; in a browser the list is read-only and leaves out some commands.
 */
import { RovingTabIndexToolbar, type ConfigLike } from 'quenby-component-kit';
import { Platform, localized } from 'quenby-exports';
import { useEffect, useState } from 'react';
import { SettingsSection } from '../settings-section';
import { CommandKeybinding } from './keymaps/command-keybinding';
import { removeAllShortcuts, showShortcutsFile } from './keymaps/custom-shortcuts';
import {
  WEB_HIDDEN_COMMANDS,
  displayedKeybindings,
  type ShortcutSection,
} from './keymaps/displayed-keybindings';

/**
 * Serves both as the key in the config and as the id that ties the label to the select.
 */
const TEMPLATE = 'core.keymapTemplate';
const SECTIONS_IN_COLUMN = 3;

/** The keyboard shortcuts, and the set that they are taken from. */
export function PreferencesKeymaps({ config }: { readonly config: ConfigLike }) {
  const bindings = useBindings();
  const isDesktop = !Platform.isBrowser();
  const sections = displayedKeybindings();
  // The first column takes up to three sections and the second the rest, however many: five
  // sections give three and two. With three or fewer the second column stays empty.
  const columns = [sections.slice(0, SECTIONS_IN_COLUMN), sections.slice(SECTIONS_IN_COLUMN)];
  return (
    <div className="container-keymaps">
      <div className="shortcut-set">
        <label htmlFor={TEMPLATE}>{localized('Shortcuts')}</label>
        <select
          id={TEMPLATE}
          value={config.get(TEMPLATE)}
          onChange={event => config.set(TEMPLATE, event.target.value)}
        >
          {AppEnv.keymaps.getTemplateNames().map(name => (
            <option key={name} value={name}>
              {name}
            </option>
          ))}
        </select>
        {isDesktop && (
          <button className="btn btn-small" onClick={restoreDefaults}>
            {localized('Restore Defaults')}
          </button>
        )}
      </div>
      <p>
        {isDesktop
          ? localized(
              'You can choose a shortcut set to use keyboard shortcuts of familiar email clients. To edit a shortcut, click it in the list below and enter a replacement on the keyboard.',
            )
          : localized(
              'You can choose a shortcut set to use keyboard shortcuts of familiar email clients.',
            )}
      </p>
      <div className="shortcut-columns">
        {columns.map((column, index) => (
          <div key={index}>
            {column.map(section => (
              <Shortcuts key={section.title} {...section} bindings={bindings} />
            ))}
          </div>
        ))}
      </div>
      {isDesktop && (
        <SettingsSection title={localized('Customization')}>
          <div>
            {localized(
              'Click shortcuts above to edit them. For even more control, you can edit the shortcuts file directly below.',
            )}
          </div>
          <button className="btn btn-small" onClick={showShortcutsFile}>
            {localized('Edit custom shortcuts')}
          </button>
        </SettingsSection>
      )}
    </div>
  );
}
PreferencesKeymaps.displayName = 'PreferencesKeymaps';

type Bindings = ReturnType<typeof AppEnv.keymaps.getBindingsForAllCommands>;

/**
 * Holds a snapshot of the bindings of all commands. The first is taken at mount, and later ones
 * replace it when the keymaps report a reload.
 */
function useBindings(): Bindings {
  const [bindings, setBindings] = useState(() => AppEnv.keymaps.getBindingsForAllCommands());
  useEffect(() => {
    const update = () => setBindings(AppEnv.keymaps.getBindingsForAllCommands());
    const reloads = AppEnv.keymaps.onDidReloadKeymap(update);
    // Ends the subscription when the page is closed; otherwise the keymaps would go on calling a
    // component that is gone.
    return () => reloads.dispose();
  }, []);
  return bindings;
}

/**
 * One shared array for commands without a binding, so that they get the same value at each render.
 * A new empty array each time would look like a change.
 */
const NONE: readonly string[] = [];

function Shortcuts({
  title,
  shortcuts,
  bindings,
}: ShortcutSection & { readonly bindings: Bindings }) {
  const isReadOnly = Platform.isBrowser();
  // The commands hidden on the web drop out only where the list is read-only. On the desktop the
  // first half of the condition is true already, so all of them stay.
  const shown = shortcuts.filter(
    ([command]) => !isReadOnly || !WEB_HIDDEN_COMMANDS.includes(command),
  );
  return (
    <section data-usesarrowkeys>
      <h6>{title}</h6>
      <RovingTabIndexToolbar label={title} orientation="vertical">
        {shown.map(([command, label]) => (
          <CommandKeybinding
            key={command}
            command={command}
            label={label}
            bindings={bindings[command] ?? NONE}
            readOnly={isReadOnly}
          />
        ))}
      </RovingTabIndexToolbar>
    </section>
  );
}

/**
 * The answer is the position of the pressed button: 0 is Cancel and 1 is Reset. Cancel is also the
 * default and what closing the dialog yields, so a hasty key press deletes nothing. Whoever
 * reorders the buttons has to change the numbers too.
 */
async function restoreDefaults() {
  const { response } = await Platform.dialogBridge.showMessageBox({
    type: 'info',
    message: localized('Are you sure?'),
    detail: localized('Delete your custom key bindings and reset to the template defaults?'),
    buttons: [localized('Cancel'), localized('Reset')],
    defaultId: 0,
    cancelId: 0,
  });
  if (response === 1) await removeAllShortcuts();
}
