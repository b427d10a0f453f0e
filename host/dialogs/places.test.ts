/*
 * Checks which folders are offered as places, and which one is used for downloads, against real
 * files in a temporary home. Each test gets a home of its own, and the environment points there
 * before the code under test reads it.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { findDownloadFolder, findPlaces } from './places';

let home: string;
beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'quenby-places-'));
  vi.stubEnv('HOME', home);
  vi.stubEnv('XDG_CONFIG_HOME', '');
  vi.stubEnv('XDG_DATA_HOME', '');
  vi.stubEnv('XDG_RUNTIME_DIR', join(home, 'run'));
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(home, { recursive: true });
});

it('finds network drives and marked folders, each once', async () => {
  const drives = join(home, 'run', 'gvfs');
  const drive = 'smb-share:server=nas,share=photos';
  // The sftp name sorts before the smb one, so "nas.local" is expected ahead of "photos" although
  // it is made later.
  const folders = [`run/gvfs/${drive}`, 'run/gvfs/sftp:host=nas.local,user=ann', 'Documents'];
  for (const name of [...folders, '.config/gtk-3.0']) {
    await mkdir(join(home, name), { recursive: true });
  }
  // Documents is there already as a user folder and must not come twice. The sftp address is no
  // local file, and the lone percent sign cannot be decoded, so both are left out.
  const marked = [
    `file://${home}/Documents`,
    `file://${home}/Tax%20%26%20rent`,
    'file:///mnt/nas Our drive',
    'sftp://nas/music',
    'file:///%',
  ];
  await writeFile(join(home, '.config/gtk-3.0/bookmarks'), marked.join('\n'));
  const markOfKde = (path: string, title: string, isOwn = false) =>
    `<bookmark href="file://${path}">\n  <title>${title}</title>\n  <info><metadata owner="http://www.kde.org">
    ${isOwn ? '<isSystemItem>true</isSystemItem>' : ''}</metadata></info>\n </bookmark>`;
  await mkdir(join(home, '.local/share'), { recursive: true });
  await writeFile(
    join(home, '.local/share/user-places.xbel'),
    `<xbel>${markOfKde('/', 'Root', true)}${markOfKde('/srv/R%26D', 'R&amp;D')}</xbel>`,
  );
  const places = await findPlaces('Home');
  // Disks are looked up under the real /media and /run/media, so what is plugged into this machine
  // must not count.
  const isOfThisTest = ({ path }: { path: string }) => !path.includes('/media/');
  expect(places.filter(isOfThisTest)).toEqual([
    { label: 'Home', path: home },
    { label: 'Documents', path: join(home, 'Documents') },
    { label: 'nas.local', path: join(drives, 'sftp:host=nas.local,user=ann') },
    { label: 'photos', path: join(drives, drive) },
    { label: 'Tax & rent', path: join(home, 'Tax & rent') },
    { label: 'Our drive', path: '/mnt/nas' },
    { label: 'R&D', path: '/srv/R&D' },
  ]);
});

it('knows the folder for downloads by its name in each language', async () => {
  // Neither a settings file nor a Downloads folder exists yet, so the home folder is the answer.
  expect(await findDownloadFolder()).toBe(home);
  const folder = join(home, 'Téléchargements');
  await mkdir(folder);
  await mkdir(join(home, '.config'));
  await writeFile(
    join(home, '.config/user-dirs.dirs'),
    'XDG_DOWNLOAD_DIR="$HOME/Téléchargements"\n',
  );
  expect(await findDownloadFolder()).toBe(folder);
});
