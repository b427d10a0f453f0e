import { SystemStartService, localized } from 'quenby-exports';
import { useEffect, useState } from 'react';
import { CheckboxSetting } from '../checkbox-setting';

const service = new SystemStartService();

/** On the desktop, where that is possible: whether the program starts when one logs in. */
export function LaunchSystemStartItem() {
  const [doesLaunch, setLaunches] = useState<boolean | null>(null);
  useEffect(() => {
    let isShown = true;
    const ask = async () => {
      if (!(await service.checkAvailability())) return;
      const answer = await service.doesLaunchOnSystemStart();
      if (isShown) setLaunches(answer);
    };
    ask().catch(AppEnv.reportError);
    return () => {
      isShown = false;
    };
  }, []);

  if (doesLaunch === null) return null;
  const toggle = () => {
    setLaunches(!doesLaunch);
    if (doesLaunch) service.dontLaunchOnSystemStart();
    else service.configureToLaunchOnSystemStart();
  };
  return (
    <CheckboxSetting
      id="launch-on-start"
      label={localized('Launch on system start')}
      isOn={doesLaunch}
      onToggle={toggle}
    />
  );
}
LaunchSystemStartItem.displayName = 'LaunchSystemStartItem';
