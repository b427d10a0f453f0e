/*
 * Shows the choices offered after the first account and stores them in two ways. Layout and
 * shortcuts are written to the config at once, by defaults on mounting and then by each change,
 * and are read back from it through the container. The newsletter and the launch at login are held
 * by their hooks until the button saves them. The window's end of the setup is announced just when
 * the newsletter's save does not fail.
 */
import { useEffect, useState } from 'react';
import { ConfigPropContainer, RetinaImg, useStores, type ConfigLike } from 'quenby-component-kit';
import { AccountStore, Platform, localized, type Account } from 'quenby-exports';
import { defaultPreferences } from '../default-preferences';
import { NewsletterSignup } from './newsletter-signup';
import { useLaunchAtLogin } from './use-launch-at-login';
import { useNewsletter } from './use-newsletter';

const WIDTH = 900;
const HEIGHT = 620;

/** Once, after the first account: the choices that people miss most when they are wrong. */
export function InitialPreferencesPage() {
  // Follows the store, so the page stays empty while there is no account and fills in when the
  // first one appears.
  const account = useStores([AccountStore], () => AccountStore.accounts()[0]);
  useEffect(() => {
    // Only the height decides: at 1000 by 500 the window is asked to become 900 by 620, while at
    // 800 by 700 it is left as it is.
    if (window.innerHeight >= HEIGHT) return;
    Platform.ipcBridge.send('resize-window', { width: WIDTH, height: HEIGHT });
  }, []);
  return account ? <PreferencesFor account={account} /> : null;
}

/**
 * A component of its own, because useNewsletter takes the account apart and would throw if it were
 * undefined; hooks cannot be skipped within one component.
 */
function PreferencesFor({ account }: { readonly account: Account }) {
  const newsletter = useNewsletter(account);
  const launch = useLaunchAtLogin();
  const [isSaving, setSaving] = useState(false);
  const finish = async () => {
    // Disables the button, so that a second click cannot start a second save while the first one
    // runs.
    setSaving(true);
    try {
      await launch.save();
      // Comes after the launch setting: if that throws, the newsletter is not saved and no message
      // is sent. A false answer also holds the message back, so the page stays and the newsletter
      // box can offer its retry.
      if (await newsletter.save()) Platform.ipcBridge.send('account-setup-successful');
    } finally {
      setSaving(false);
    }
  };
  return (
    <section className="page InitialPreferencesPage">
      <h1>{localized("Let's set things up to your liking.")}</h1>
      <ConfigPropContainer>
        <InitialPreferencesOptions account={account} />
      </ConfigPropContainer>
      <div className="boxes">
        <NewsletterSignup newsletter={newsletter} />
        {launch.isWanted !== null && (
          <label className="box-with-label">
            <input
              type="checkbox"
              checked={launch.isWanted}
              onChange={event => launch.want(event.target.checked)}
            />
            {localized('Launch on system start')}
          </label>
        )}
      </div>
      <footer>
        <button
          className="btn btn-large btn-emphasis"
          disabled={isSaving}
          onClick={() => void finish()}
        >
          {localized('Looks Good!')}
        </button>
      </footer>
    </section>
  );
}

interface OptionsProps {
  readonly account: Account;
  /** Given by the container. */
  readonly config?: ConfigLike;
}

/**
 * Has to stand inside ConfigPropContainer. The config is optional only so that the parent can
 * leave it out; rendered without it, the first read would throw.
 */
function InitialPreferencesOptions({ account, config }: OptionsProps) {
  const templates = AppEnv.keymaps.getTemplateNames();
  // Runs once per mounting and overwrites both settings, so mounting the page again would discard
  // a choice made before. The first rendering still shows what the config held earlier.
  useEffect(() => {
    const { mode, template } = defaultPreferences(account.provider, Platform.isMac(), templates);
    AppEnv.config.set('core.workspace.mode', mode);
    AppEnv.config.set('core.keymapTemplate', template);
    // Beside the message, for which most screens have no room to spare. Its button in the toolbar shows it.
    const id = 'MessageListSidebar';
    AppEnv.config.set('core.workspace.hiddenLocations', { [id]: { id } });
  }, []);
  return (
    <div className="options">
      <fieldset>
        <legend>
          {localized('Do you prefer a single panel layout (like Gmail) or a two panel layout?')}
        </legend>
        <div className="modes">
          <ModeChoice mode="list" title={localized('Reading Pane Off')} config={config!} />
          <ModeChoice mode="split" title={localized('Reading Pane On')} config={config!} />
        </div>
      </fieldset>
      <div className="shortcuts">
        <label htmlFor="keymap-template">
          {localized(
            "We've picked a set of keyboard shortcuts based on your email account and platform. You can also pick another set:",
          )}
        </label>
        <select
          id="keymap-template"
          value={config!.get('core.keymapTemplate')}
          onChange={event => config!.set('core.keymapTemplate', event.target.value)}
        >
          {templates.map(name => (
            <option key={name}>{name}</option>
          ))}
        </select>
      </div>
    </div>
  );
}

interface ModeChoiceProps {
  readonly mode: 'list' | 'split';
  readonly title: string;
  readonly config: ConfigLike;
}

/**
 * Keeps no state: the radio is checked when the config holds its mode, so a click shows once the
 * new config has come back as a prop. Both choices share one name, which makes them one group for
 * the arrow keys.
 */
function ModeChoice({ mode, title, config }: ModeChoiceProps) {
  return (
    <label className="mode">
      <input
        type="radio"
        name="mode"
        checked={config.get('core.workspace.mode') === mode}
        onChange={() => config.set('core.workspace.mode', mode)}
      />
      <RetinaImg name={`appearance-mode-${mode}.png`} mode={RetinaImg.Mode.ContentIsMask} />
      {title}
    </label>
  );
}
