import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';

/** Where Linux desktops keep pictures and the like for their programs, the person's own first. */
export function xdgDataPaths(environment: NodeJS.ProcessEnv = process.env): string[] {
  const { XDG_DATA_HOME = '', XDG_DATA_DIRS } = environment;
  const own = isAbsolute(XDG_DATA_HOME) ? XDG_DATA_HOME : join(homedir(), '.local', 'share');
  const shared = (XDG_DATA_DIRS || '/usr/local/share:/usr/share').split(':').filter(isAbsolute);
  return [...new Set([own, ...shared])];
}

export function getFirstExistingPath(folders: readonly string[], subPath: string): string | null {
  return folders.map(folder => join(folder, subPath)).find(existsSync) ?? null;
}
