import { readFile, readdir, stat } from 'node:fs/promises';
import { homedir, userInfo } from 'node:os';
import { basename, join } from 'node:path';
import type { Place } from './dialog-channels';

/** Where people keep files, in the order in which they look for them. */
const USER_FOLDERS = ['DESKTOP', 'DOWNLOAD', 'DOCUMENTS', 'PICTURES', 'MUSIC', 'VIDEOS'];

/** The person's own folders that exist, and the disks that are plugged in. */
export async function findPlaces(homeLabel: string): Promise<readonly Place[]> {
  const home = homedir();
  const folders = [...(await userFolders(home)), ...(await pluggedInDisks())];
  const existing = await Promise.all(folders.map(isFolder));
  return [
    { label: homeLabel, path: home },
    ...folders
      // A desktop without a folder of some kind names the home folder for it.
      .filter((path, index) => existing[index] && path !== home)
      .map(path => ({ label: basename(path), path })),
  ];
}

/** Their names are in the person's language; the desktop writes them into a file. */
async function userFolders(home: string): Promise<string[]> {
  const config = process.env.XDG_CONFIG_HOME || join(home, '.config');
  const text = await readFile(join(config, 'user-dirs.dirs'), 'utf8').catch(() => '');
  const written = new Map(
    [...text.matchAll(/^XDG_(\w+)_DIR="(.*)"$/gm)].map(([, kind, path]) => [
      kind!,
      path!.replace('$HOME', home),
    ]),
  );
  return USER_FOLDERS.map(kind => written.get(kind) ?? join(home, usualName(kind)));
}

function usualName(kind: string): string {
  return kind === 'DOWNLOAD' ? 'Downloads' : kind[0] + kind.slice(1).toLowerCase();
}

async function pluggedInDisks(): Promise<string[]> {
  const user = userInfo().username;
  const disks = await Promise.all(
    [`/media/${user}`, `/run/media/${user}`].map(async folder =>
      (await readdir(folder).catch(() => [])).map(name => join(folder, name)),
    ),
  );
  return disks.flat();
}

export async function isFolder(path: string): Promise<boolean> {
  return (await stat(path).catch(() => null))?.isDirectory() ?? false;
}
