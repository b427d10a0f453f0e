import { appBoot, type SettingsState } from '../platform/app-boot';
import { callApplication } from '../platform/application-requests';
import { ipcBridge } from '../platform/ipc';
import type { ConfigPersistence } from './config-persistence';
import type { JSONObject } from './key-paths';

/** The settings that the main process keeps, as a window knows them. */
export class HostConfigPersistence implements ConfigPersistence {
  private latest: SettingsState = appBoot().config;

  getRawValuesString(): string {
    return JSON.stringify(this.latest.settings);
  }

  setRawValue(keyPath: string, value: unknown): void {
    this.latest = callApplication('config:set-raw-value', keyPath, value);
  }

  setSettings(settings: JSONObject): boolean {
    const { revision } = this.latest;
    const answer = callApplication('config:set-settings', { settings, revision });
    this.latest = answer.now;
    return answer.isStored;
  }

  /** Only the newest store of a window is told. */
  onChange(listener: (settings: JSONObject) => void): void {
    ipcBridge.removeAllListeners('on-config-reloaded');
    ipcBridge.on('on-config-reloaded', (_event, settings: JSONObject, revision: number) => {
      // The answer to a write of ours can overtake the news of what others wrote before it.
      if (revision <= this.latest.revision) return;
      this.latest = { settings, revision };
      listener(settings);
    });
  }
}
