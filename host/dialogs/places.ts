import { readFile, readdir, stat } from 'node:fs/promises';
import { homedir, userInfo } from 'node:os';
import { basename, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { decodeXML } from 'entities';
import type { Place } from './dialog-channels';

/** Where people keep files, in the order in which they look for them. */
const USER_FOLDERS = ['DESKTOP', 'DOWNLOAD', 'DOCUMENTS', 'PICTURES', 'MUSIC', 'VIDEOS'];

/** The home folder and the whole disk, which nobody had to mark. */
const OWN_MARK_OF_KDE = /<isSystemItem>true/;

/** The person's own folders that exist, the disks that are plugged in, network drives, and what they have marked. */
export async function findPlaces(homeLabel: string): Promise<readonly Place[]> {
  const home = homedir();
  const folders = [...(await userFolders(home)), ...(await pluggedInDisks())];
  const existing = await Promise.all(folders.map(isFolder));
  const places = [
    { label: homeLabel, path: home },
    ...folders
      .filter((_path, index) => existing[index])
      .map(path => ({ label: basename(path), path })),
    // Nobody looks whether these are there: a drive whose server is off would keep the dialog closed for a minute.
    ...(await networkDrives()),
    ...(await markedFolders(home)),
  ];
  // A desktop without a folder of some kind names the home folder for it, and GNOME marks the usual folders itself.
  return places.filter(({ path }, index) => places.findIndex(one => one.path === path) === index);
}

/** Where the person looks for what they have saved. */
export async function findDownloadFolder(): Promise<string> {
  const home = homedir();
  const folder = (await userFolders(home))[USER_FOLDERS.indexOf('DOWNLOAD')]!;
  return (await isFolder(folder)) ? folder : home;
}

/** Their names are in the person's language; the desktop writes them into a file. */
async function userFolders(home: string): Promise<string[]> {
  const text = await readConfig(home, 'user-dirs.dirs');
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

/** Those that GNOME's file manager has connected, under names such as "smb-share:server=nas,share=photos". */
async function networkDrives(): Promise<Place[]> {
  const folder = join(process.env.XDG_RUNTIME_DIR || `/run/user/${userInfo().uid}`, 'gvfs');
  const names = await readdir(folder).catch(() => []);
  return names.sort().map(name => {
    const [, label] =
      /[:,](?:share|volume)=([^,]+)/.exec(name) ?? /[:,]host=([^,]+)/.exec(name) ?? [];
    return { label: label ?? name, path: join(folder, name) };
  });
}

async function markedFolders(home: string): Promise<Place[]> {
  // GNOME and its relatives write an address in each line, perhaps with a name, KDE a document.
  const lines = await readConfig(home, join('gtk-3.0', 'bookmarks'));
  const data = process.env.XDG_DATA_HOME || join(home, '.local', 'share');
  const document = await readFile(join(data, 'user-places.xbel'), 'utf8').catch(() => '');
  const marks = document.split('</bookmark>').filter(mark => !OWN_MARK_OF_KDE.test(mark));
  return [
    ...lines.matchAll(/^(file:\/\/\/\S*)(?: +(.+))?$/gm),
    ...marks.flatMap(mark => [
      ...decodeXML(mark).matchAll(
        /<bookmark [^>]*href="(file:\/\/\/[^"]*)"[^>]*>\s*<title>([^<]+)/g,
      ),
    ]),
  ].flatMap(([, address, label]) => {
    try {
      const path = resolve(fileURLToPath(address!));
      return [{ label: label ?? basename(path), path }];
    } catch {
      return []; // written by hand
    }
  });
}

async function readConfig(home: string, name: string): Promise<string> {
  const folder = process.env.XDG_CONFIG_HOME || join(home, '.config');
  return readFile(join(folder, name), 'utf8').catch(() => '');
}

export async function isFolder(path: string): Promise<boolean> {
  return (await stat(path).catch(() => null))?.isDirectory() ?? false;
}
