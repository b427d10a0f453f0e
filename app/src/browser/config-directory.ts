import { mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { isAbsolute, join, resolve } from 'node:path';
import type { LaunchOptions } from './launch-options';

/** Creates the folder that holds all mail and settings, and tells where it is. */
export function setupConfigDir({ configDirPath, devMode }: LaunchOptions): string {
  const name = devMode ? 'Quenby-dev' : 'Quenby';
  // A snap's own folder would be copied for each of its revisions; the common one is not.
  const snapFolder = process.env.SNAP && process.env.SNAP_USER_COMMON;
  const path = resolve(configDirPath ?? (snapFolder || join(applicationDataPath(), name)));
  mkdirSync(path, { recursive: true, mode: 0o700 });
  return path;
}

function applicationDataPath(): string {
  const configured = process.env.XDG_CONFIG_HOME;
  return configured && isAbsolute(configured) ? configured : join(homedir(), '.config');
}
