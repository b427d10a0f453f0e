/*
 * Looks up icons in two small themes below a temporary data folder, with a script in place of
 * gsettings that names the theme "Own". The tests add icon files one at a time, each in a place
 * that should win over the earlier ones. They import the module only after the environment is
 * stubbed, since it picks the settings schema while loading.
 */
import { chmod, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-theme-'));
  vi.resetModules(); // the modules read the environment while they load
  vi.stubEnv('XDG_DATA_HOME', join(folder, 'data'));
  vi.stubEnv('XDG_CURRENT_DESKTOP', 'GNOME');
  // The folder comes first, so that the script is found before a real gsettings.
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  // The name is printed in single quotes, which the module has to strip.
  await writeFile(join(folder, 'gsettings'), `#!/bin/sh\necho "'Own'"\n`);
  await chmod(join(folder, 'gsettings'), 0o700);
  // "Missing" has no folder and must be passed over on the way to "Other".
  await put('Own/index.theme', [
    '[Icon Theme]',
    'Name=Own',
    'Inherits=Missing,Other',
    '[48x48/apps]',
    'Size=48',
    'Context=Applications',
    '[any/apps@2x]',
    'Size=16',
    'MinSize=8',
    'MaxSize=512',
    'Scale=2',
    'Context=Applications',
  ]);
  // Without MinSize, MaxSize and Scale, this folder fits only size 64 at scale 1.
  await put('Other/index.theme', ['[Icon Theme]', '[any/apps]', 'Size=64', 'Context=Applications']);
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true });
});

const icons = () => join(folder, 'data', 'icons');
async function put(path: string, lines: readonly string[] = []) {
  const file = join(icons(), path);
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, lines.join('\n'));
}

it('finds an icon in the chosen theme, then in those that it builds on', async () => {
  const { getIcon } = await import('./linux-theme-utils');
  await put('Other/any/apps/mail.svg');
  const found = (size: number, scale?: number) => getIcon('mail', size, 'applications', scale);
  // Scale 2 is asked for by default, but themes built on are searched at scale 1.
  expect(await found(64)).toBe(join(icons(), 'Other/any/apps/mail.svg'));
  expect(await found(32)).toBeUndefined();
  await put('Own/any/apps@2x/mail.svg');
  // The chosen theme wins now: 64 lies between 8 and 512, and the scale is 2.
  expect(await found(64)).toBe(join(icons(), 'Own/any/apps@2x/mail.svg'));
  await put('Own/any/apps@2x/mail.png');
  // In the same folder a PNG goes before an SVG.
  expect(await found(64)).toBe(join(icons(), 'Own/any/apps@2x/mail.png'));
  await put('Own/48x48/apps/mail.png');
  // Scale 1 leaves out the folder for scale 2, though 48 is within its range.
  expect(await found(48, 1)).toBe(join(icons(), 'Own/48x48/apps/mail.png'));
  expect(await getIcon('mail', 64, 'actions')).toBeUndefined();
});

it('finds nothing on a desktop whose settings it does not know', async () => {
  // The whole value must match a known one; a part of it, such as GNOME, is not enough.
  vi.stubEnv('XDG_CURRENT_DESKTOP', 'ubuntu:GNOME');
  const { getIcon } = await import('./linux-theme-utils');
  await put('Own/any/apps@2x/mail.png');
  expect(await getIcon('mail', 64)).toBeUndefined();
});
