import { existsSync, rmSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { notAvailableYet } from '../../platform/missing-operations';
import type { LaunchAtLogin } from './launch-at-login';

/** A program with its arguments. Without one it is this program as it stands. */
interface LoginItem {
  readonly path: string;
  readonly args: readonly string[];
}

/** How a native framework changes what macOS and Windows start at login. */
export interface LoginItems {
  isOn(item?: LoginItem): boolean;
  turn(on: boolean, item?: LoginItem): void;
}

const missing: LoginItems = {
  isOn: () => notAvailableYet('LoginItems.isOn'),
  turn: () => notAvailableYet('LoginItems.turn'),
};

export function launchAtLoginOnMac(items: LoginItems = missing): LaunchAtLogin {
  const turn = (on: boolean) => {
    items.turn(on);
    // Written when the program had another name; it would start that one.
    rmSync(join(homedir(), 'Library/LaunchAgents/com.pellamy.plist'), { force: true });
  };
  return {
    isAvailable: () => true,
    isOn: () => items.isOn(),
    turnOn: () => turn(true),
    turnOff: () => turn(false),
  };
}

/** The installer's update program starts whichever version is the latest by then. */
export function launchAtLoginOnWindows(items: LoginItems = missing): LaunchAtLogin {
  const { execPath } = process;
  const item = {
    path: join(dirname(execPath), '..', 'Update.exe'),
    args: ['--processStart', basename(execPath), '--process-start-args', '"--background"'],
  };
  return {
    isAvailable: () => existsSync(item.path),
    isOn: () => items.isOn(item),
    turnOn: () => items.turn(true, item),
    turnOff: () => items.turn(false, item),
  };
}
