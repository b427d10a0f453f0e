/*
 * Picks, once while loading, the service that makes the program start at login on this system, and
 * holds the one for Linux. There, being on means that a copy of the launcher file lies in the
 * autostart folder.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { isMac, isWindows } from '../../platform/current-platform';
import { launcherPath } from './launcher';
import { launchAtLoginOnMac } from './launch-at-login-mac';
import { launchAtLoginOnWindows } from './launch-at-login-windows';
import { desktopName } from './package-description';
import { XDG_CONFIG_PATHS } from './xdg-paths';

/** Whether the program starts when the person logs in. Nothing is remembered: the system knows. */
export interface LaunchAtLogin {
  isAvailable(): boolean;
  /**
   * Callers have to await the answer, since Windows gives a promise and the others a plain value.
   */
  isOn(): boolean | Promise<boolean>;
  turnOn(): void | Promise<void>;
  turnOff(): void | Promise<void>;
}

const entryPath = () => join(XDG_CONFIG_PATHS[0]!, 'autostart', desktopName);

const onLinux: LaunchAtLogin = {
  isAvailable: () => launcherPath() !== undefined,
  isOn: () => existsSync(entryPath()),

  turnOn() {
    try {
      const launcher = launcherPath();
      if (!launcher) throw new Error('Launcher path not found');
      // Only the first %U is replaced. It stays behind the new argument, so "quenby %U" becomes
      // "quenby --background %U".
      const entry = readFileSync(launcher, 'utf8').replace('%U', '--background %U');
      mkdirSync(dirname(entryPath()), { recursive: true });
      writeFileSync(entryPath(), entry);
    } catch (error) {
      // A failure is only logged, so a caller learns the outcome from isOn().
      console.error('Error configuring to launch on system start:', error);
    }
  },

  turnOff() {
    try {
      rmSync(entryPath(), { force: true });
    } catch (error) {
      console.error('Error configuring not to launch on system start:', error);
    }
  },
};

function serviceOfSystem(): LaunchAtLogin {
  if (isMac()) return launchAtLoginOnMac;
  return isWindows() ? launchAtLoginOnWindows : onLinux;
}

export const launchAtLogin = serviceOfSystem();
