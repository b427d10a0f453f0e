import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { isQuietWantedOnLinux } from './dnd-utils-linux';
import { isQuietWantedOnMac } from './dnd-utils-macos';
import { isQuietWantedOnWindows } from './dnd-utils-windows';
import { DoNotDisturb } from './do-not-disturb';

let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-quiet-'));
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(async () => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  await rm(folder, { recursive: true });
});

/** A desktop's own tool, which knows this one setting. */
async function putTool(name: string, setting: string, value: string) {
  const script = `#!/bin/sh\ncase "$*" in *${setting}) echo "${value}";; *) exit 1;; esac\n`;
  await writeFile(join(folder, name), script);
  await chmod(join(folder, name), 0o700);
}

it.each([
  ['Budgie:GNOME', 'gsettings', 'show-banners', 'false', true],
  ['ubuntu:gnome', 'gsettings', 'show-banners', 'true', false],
  ['X-Cinnamon', 'gsettings', 'display-notifications', 'false', true],
  ['XFCE', 'xfconf-query', '/do-not-disturb', 'True', true],
  ['XFCE', 'xfconf-query', '/something-else', 'true', false],
  ['KDE', 'gsettings', 'show-banners', 'false', false],
])('%s, where %s has %s at %s: %s', async (desktop, tool, setting, value, isQuiet) => {
  await putTool(tool, setting, value);
  const asked = (answer?: boolean) =>
    isQuietWantedOnLinux({ isInhibited: async () => answer }, desktop);
  expect(await asked()).toBe(isQuiet);
  expect([await asked(true), await asked(false)]).toEqual([true, false]);
});

it.each([
  ['26.1', 'VisibleCC', '1\n', true],
  ['15.5', 'Visible', '(1)\n', true],
  ['15.5', 'Visible', '0\n', false],
  ['15.5', 'VisibleCC', '1\n', false],
])('macOS %s with %s at %j: %s', async (version, name, value, isQuiet) => {
  const run = async (command: string, args: readonly string[]) => {
    if (command === 'sw_vers') return { stdout: `${version}\n` };
    if (args.includes(`NSStatusItem ${name} FocusModes`)) return { stdout: value };
    throw new Error('The domain/default pair does not exist');
  };
  expect(await isQuietWantedOnMac(run)).toBe(isQuiet);
  expect(console.error).not.toHaveBeenCalled();
});

it('knows the states of Windows that keep notifications back', () => {
  const quiet = [-1, 0, 1, 2, 3].filter(value => isQuietWantedOnWindows(() => ({ value })));
  expect(quiet).toEqual([1, 2]);
  expect(isQuietWantedOnWindows()).toBe(false);
});

it('asks the system at most once in five seconds', async () => {
  vi.useFakeTimers();
  const ask = vi.fn(() => ask.mock.calls.length === 1);
  const quiet = new DoNotDisturb(ask);
  expect(await quiet.getDoNotDisturb()).toBe(true);
  vi.advanceTimersByTime(4999);
  expect(await quiet.getDoNotDisturb()).toBe(true);
  vi.advanceTimersByTime(1);
  expect(await quiet.getDoNotDisturb()).toBe(false);
  vi.useRealTimers();
});
