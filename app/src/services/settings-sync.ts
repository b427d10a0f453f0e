import { SettingsSync } from './settings-sync/settings-sync';
import { identityOfSync } from './settings-sync/sync-identity';

let running: SettingsSync | null = null;

/**
 * Follows whoever is signed in now. Resolves when the settings of somebody new have arrived, or could not;
 * it never fails because of that.
 */
export async function startSettingsSync(): Promise<void> {
  const identity = identityOfSync();
  if (running?.person === identity?.person) return;
  running?.stop();
  running = identity && new SettingsSync(identity.person);
  await running?.start();
}

export function settingsSyncActive(): boolean {
  return running !== null;
}
