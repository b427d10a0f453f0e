import { isLinux } from '../../platform/current-platform';
import { notAvailableYet } from '../../platform/missing-operations';
import { linuxDefaultClient } from './default-client-linux';

/** Which program the system hands links to, such as those that begin with "mailto:". */
export interface DefaultClient {
  isRegistered(scheme: string): Promise<boolean>;
  /** Makes it this one. False when the person has to choose it in the system's own settings. */
  register(scheme: string): Promise<boolean>;
  reset(scheme: string): Promise<void>;
}

const missing: DefaultClient = {
  isRegistered: async () => notAvailableYet('DefaultClient.isRegistered'),
  register: async () => notAvailableYet('DefaultClient.register'),
  reset: async () => notAvailableYet('DefaultClient.reset'),
};

export const defaultClient: DefaultClient = isLinux() ? linuxDefaultClient : missing;
