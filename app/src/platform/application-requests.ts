import type { SettingsState } from './app-boot';
import { ipcBridge } from './ipc';

/**
 * What the pages of the desktop build ask of the main process beside the host's own services, by
 * channel. `app/src/browser/page-requests.ts` answers.
 */
export type ApplicationRequests = {
  'credentials:read': () => Credentials;
  'credentials:change': (change: CredentialChange) => void;
};

/** Answered at once, while the page stands still. */
export type ApplicationCalls = {
  'config:set-raw-value': (keyPath: string, value: unknown) => SettingsState;
  /** The settings that hold now: those sent, unless their revision was no longer the latest. */
  'config:set-settings': (sent: SettingsState) => { isStored: boolean; now: SettingsState };
};

/** Secrets by name. */
export type Credentials = Readonly<Record<string, string>>;

export interface CredentialChange {
  readonly set?: Credentials;
  readonly remove?: readonly string[];
}

export function askApplication<Channel extends keyof ApplicationRequests>(
  channel: Channel,
  ...args: Parameters<ApplicationRequests[Channel]>
): Promise<ReturnType<ApplicationRequests[Channel]>> {
  return ipcBridge.invoke(channel, ...args);
}

export function callApplication<Channel extends keyof ApplicationCalls>(
  channel: Channel,
  ...args: Parameters<ApplicationCalls[Channel]>
): ReturnType<ApplicationCalls[Channel]> {
  return ipcBridge.sendSync(channel, ...args);
}
