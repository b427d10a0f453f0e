import { isMac, isWindows } from '../../platform/current-platform';
import { notAvailableYet } from '../../platform/missing-operations';
import { linuxDefaultClient } from './default-client-linux';
import { windowsDefaultClient } from './default-client-windows';

/** Which program the system hands links to, such as those that begin with "mailto:". */
export interface DefaultClient {
  isRegistered(scheme: string): Promise<boolean>;
  /** Makes it this one. False when the person has to choose it in the system's own settings. */
  register(scheme: string): Promise<boolean>;
  reset(scheme: string): Promise<void>;
}

/** Only a native framework can ask macOS. */
const macDefaultClient: DefaultClient = {
  isRegistered: async () => notAvailableYet('isDefaultProtocolClient'),
  register: async () => notAvailableYet('setAsDefaultProtocolClient'),
  reset: async () => notAvailableYet('removeAsDefaultProtocolClient'),
};

function clientOfSystem(): DefaultClient {
  if (isMac()) return macDefaultClient;
  return isWindows() ? windowsDefaultClient : linuxDefaultClient;
}

export const defaultClient = clientOfSystem();
