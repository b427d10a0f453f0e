/*
 * Turns the XDG variables into ordered folder lists and looks up files in them. The config and
 * data lists each come from one helper, and the icon list is derived from the data list. The lists
 * for this process are made once, on import, so a later change to process.env does not reach them.
 */
import { existsSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { delimiter, isAbsolute, join } from 'node:path';

interface XdgPaths {
  readonly config: readonly string[];
  readonly data: readonly string[];
  readonly icons: readonly string[];
}

/** Where Linux desktops keep settings, data and icons, the person's own folder first. */
export function xdgPaths(environment: NodeJS.ProcessEnv, home = homedir()): XdgPaths {
  const { XDG_CONFIG_HOME, XDG_CONFIG_DIRS, XDG_DATA_HOME, XDG_DATA_DIRS } = environment;
  const config = inOrder(XDG_CONFIG_HOME, join(home, '.config'), XDG_CONFIG_DIRS || '/etc/xdg');
  const data = inOrder(
    XDG_DATA_HOME,
    join(home, '.local', 'share'),
    XDG_DATA_DIRS || '/usr/local/share:/usr/share',
  );
  const themes = data.flatMap(folder => [join(folder, 'icons'), join(folder, 'pixmaps')]);
  return { config, data, icons: [...themes, join(home, '.icons'), tmpdir()] };
}

export const {
  config: XDG_CONFIG_PATHS,
  data: XDG_DATA_PATHS,
  icons: ICON_PATHS,
} = xdgPaths(process.env);

export function getFirstExistingPath(
  baseDirs: readonly string[],
  subPath: string,
): string | undefined {
  // The first folder that has it wins, so the order of baseDirs decides.
  return baseDirs.map(folder => join(folder, subPath)).find(existsSync);
}

function inOrder(own: string | undefined, usual: string, shared: string): string[] {
  const first = own && isAbsolute(own) ? own : usual;
  // A Set keeps the first place of a duplicate, so the person's folder stays in front.
  return [...new Set([first, ...shared.split(delimiter).filter(isAbsolute)])];
}
