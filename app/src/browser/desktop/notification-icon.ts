import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { extname, join, resolve, sep } from 'node:path';
import { isLinux } from '../../platform/current-platform';
import { readIni } from './ini-file';
import { Context, convertToPNG, getIcon } from './linux-theme-utils';
import { ICON_PATHS, XDG_DATA_PATHS } from './xdg-paths';

const SIZE = 64;

/**
 * The picture beside our notifications: the one that the desktop shows for our desktop file. Other
 * systems know by themselves who notifies.
 */
export async function notificationIcon(
  desktopName: string,
  resourcePath: string,
): Promise<string | undefined> {
  if (!isLinux()) return undefined;
  for (const folder of XDG_DATA_PATHS) {
    const icon = await iconOfEntry(join(folder, 'applications', desktopName)).catch(() => null);
    if (icon) return icon;
  }
  return join(resourcePath, 'static', 'images', 'quenby.png');
}

async function iconOfEntry(path: string): Promise<string | undefined> {
  const entry = readIni(await readFile(path, 'utf8')).get('Desktop Entry');
  const name = entry?.get('Icon');
  if (!name || existsSync(name)) return name;
  const icon = await getIcon(name, SIZE, Context.APPLICATIONS, 2);
  return !icon || extname(icon) === '.png' ? icon : convertToPNG(name, icon);
}

/** A window could be made to name any file. Only pictures of ours and of the desktop are shown. */
export function validateIconPath(path: string, resourcePath: string): string | undefined {
  const absolute = resolve(path);
  const folders = [join(resourcePath, 'static'), ...(isLinux() ? ICON_PATHS : [])];
  if (folders.some(folder => absolute.startsWith(folder + sep))) return absolute;
  console.warn(`Notification icon path rejected - not within allowed directories: ${path}`);
  return undefined;
}
