/*
 * Shows either a checkbox for being the system's mail client or, where that cannot be found out, a
 * button that leads on. The state starts at false or null by what the helper can do, and a
 * question to the system corrects it shortly after mounting. A click on the checkbox changes the
 * state first and then calls the helper; a failed registration takes it back.
 */
import { DefaultClientHelper, Platform, localized, openHelp } from 'quenby-exports';
import { useEffect, useState } from 'react';
import { CheckboxSetting } from '../checkbox-setting';

/** The sheet slides in first. */
const DELAY_FOR_SHEET_ANIMATION = 25;

const helper = new DefaultClientHelper();

/** On the desktop: whether the system opens links to mail addresses here. */
export function DefaultMailClientItem() {
  // Null while nobody can tell.
  const [isDefault, setDefault] = useState(helper.available() ? false : null);
  useEffect(() => {
    if (!helper.available()) return undefined;
    let isShown = true;
    const timer = setTimeout(
      () =>
        helper.isRegisteredForURLScheme('mailto', answer => {
          // An answer may come after unmounting, when clearing the timer no longer helps.
          if (isShown) setDefault(answer instanceof Error ? null : answer);
        }),
      DELAY_FOR_SHEET_ANIMATION,
    );
    return () => {
      isShown = false;
      clearTimeout(timer);
    };
  }, []);

  const label = localized('Use Quenby as default mail client');
  if (isDefault === null) {
    return (
      <button className="btn btn-small" onClick={leadToSettings}>
        {label}
      </button>
    );
  }
  const register = () =>
    helper.registerForURLScheme('mailto', error => {
      if (!error) return;
      setDefault(false);
      const title = localized('Could not set as default mail client');
      void AppEnv.showErrorDialog({ title, message: error.message });
    });
  const toggle = () => {
    // Must stay ahead of register: if its callback reported a failure at once, a later
    // setDefault(!isDefault) would put the tick back.
    setDefault(!isDefault);
    if (isDefault) helper.resetURLScheme('mailto');
    else register();
  };
  return <CheckboxSetting id="default-client" label={label} isOn={isDefault} onToggle={toggle} />;
}
DefaultMailClientItem.displayName = 'DefaultMailClientItem';

function leadToSettings() {
  if (Platform.isWindows()) helper.registerForURLScheme('mailto');
  else openHelp('default-mail-client');
}
