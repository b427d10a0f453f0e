import { SystemStartService, localized } from 'quenby-exports';
import { useEffect, useState } from 'react';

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
    <div className="setting">
      <input id="launch-on-start" type="checkbox" checked={doesLaunch} onChange={toggle} />
      <label htmlFor="launch-on-start">{localized('Launch on system start')}</label>
    </div>
  );
}
LaunchSystemStartItem.displayName = 'LaunchSystemStartItem';
