import { useEffect, useState } from 'react';
import { HAS_HOSTED_SERVICE, SystemStartService } from 'quenby-exports';

const service = new SystemStartService();

/** Whether the program starts with the computer, as the person leaves it. */
export function useLaunchAtLogin() {
  /** Null where it cannot do that. */
  const [isWanted, want] = useState<boolean | null>(null);
  useEffect(() => {
    if (!HAS_HOSTED_SERVICE) return;
    void service.checkAvailability().then(isAvailable => isAvailable && want(true));
  }, []);

  const save = async () => {
    if (isWanted === null || (await service.doesLaunchOnSystemStart()) === isWanted) return;
    if (isWanted) service.configureToLaunchOnSystemStart();
    else service.dontLaunchOnSystemStart();
  };
  return { isWanted, want, save };
}
