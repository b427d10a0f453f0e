import { accessSync, constants, mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { isAbsolute, join, resolve } from 'node:path';
import type { LaunchOptions } from './launch-options';

/** The folder that holds all mail and settings. */
export function configDirPathOf({ configDirPath, devMode }: LaunchOptions): string {
  const name = devMode ? 'Quenby-dev' : 'Quenby';
  // A snap's own folder would be copied for each of its revisions; the common one is not.
  const snapFolder = process.env.SNAP && process.env.SNAP_USER_COMMON;
  return resolve(configDirPath ?? (snapFolder || join(applicationDataPath(), name)));
}

/** Creates it where it is missing. Fails when nothing can be stored there. */
export function setupConfigDir(path: string): void {
  mkdirSync(path, { recursive: true, mode: 0o700 });
  // Of a disk that was made read-only after a fault, the lock alone would not tell.
  accessSync(path, constants.W_OK | constants.X_OK);
}

function applicationDataPath(): string {
  const configured = process.env.XDG_CONFIG_HOME;
  return configured && isAbsolute(configured) ? configured : join(homedir(), '.config');
}
