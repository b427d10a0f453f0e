import { join } from 'node:path';
import { desktopName } from './package-description';
import { getFirstExistingPath, XDG_DATA_PATHS } from './xdg-paths';

/** The file by which the desktop starts this program; undefined where nobody has installed one. */
export function launcherPath(): string | undefined {
  return getFirstExistingPath(XDG_DATA_PATHS, join('applications', desktopName));
}
