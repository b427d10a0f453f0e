import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import os from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

const sources = fileURLToPath(new URL('../../../windows', import.meta.url));
const { execPath } = process;
const START_MENU = 'Microsoft/Windows/Start Menu/Programs';
let root: string;
let WindowsUpdater: typeof import('./windows-updater').WindowsUpdater;
let handleInstallerEvent: typeof import('./installer-events').handleInstallerEvent;

/** An installed version, with programs that note how they were called and what files they got. */
beforeEach(async () => {
  root = mkdtempSync(join(os.tmpdir(), 'quenby-windows-'));
  const resources = join(root, 'app-1.0', 'resources');
  for (const folder of [resources, at('System32'), at('Desktop')])
    mkdirSync(folder, { recursive: true });
  for (const name of ['quenby-mailto-registration.reg', 'quenby-mailto-default.reg']) {
    copyFileSync(join(sources, name), join(resources, name));
  }
  for (const name of ['Update.exe', 'System32/reg.exe', 'app-1.0/resources/elevate.cmd']) {
    const script = `#!/bin/sh\nprintf '%s\\n' "\${0##*/} $*" >> '${at('calls')}'\n`;
    writeFileSync(at(name), script, { mode: 0o700 });
  }
  for (const name of ['USERPROFILE', 'APPDATA', 'SystemRoot', 'TMPDIR']) vi.stubEnv(name, root);
  process.execPath = join(root, 'app-1.0', 'quenby.exe');
  vi.resetModules(); // the module finds its place while it loads
  ({ WindowsUpdater } = await import('./windows-updater'));
  ({ handleInstallerEvent } = await import('./installer-events'));
});
afterEach(() => {
  process.execPath = execPath;
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  syncBuiltinESMExports();
  rmSync(root, { recursive: true, maxRetries: 3 });
});

const at = (path: string) => join(root, path);
const calls = () =>
  existsSync(at('calls')) ? readFileSync(at('calls'), 'utf8').trim().split('\n') : [];

/** The files that the registry got, in their order. */
const imported = () =>
  calls()
    .filter(call => call.includes('import'))
    .map(call => readFileSync(call.split(' ').at(-1)!, 'utf16le'));

it.each([
  ['10.0.19045', true, false, ['HKEY_CURRENT_USER'], 'reg.exe import'],
  ['6.1.7601', true, true, ['HKEY_LOCAL_MACHINE', ''], 'elevate.cmd'],
  ['6.1.7601', false, false, [], undefined],
])('on Windows %s, with rights %s, is the default: %s', async (...row) => {
  const [release, allowEscalation, isDefault, roots, program] = row;
  vi.spyOn(os, 'release').mockReturnValue(release);
  syncBuiltinESMExports();
  const options = { allowEscalation, registerDefaultIfPossible: true };
  expect(await WindowsUpdater.createRegistryEntries(options)).toBe(isDefault);
  expect(calls()).toHaveLength(roots.length);
  if (!program) return;
  expect(calls()[0]).toContain(program);
  const [registration] = imported();
  expect(registration).toMatch(/^\ufeffWindows Registry Editor/);
  expect(registration).toContain(`[${roots[0]}\\SOFTWARE\\RegisteredApplications]`);
  expect(registration).toContain(`${root}/app-1.0\\\\quenby.exe`);
  expect(registration).toContain(`[${roots[0]}\\SOFTWARE\\Classes\\quenby\\shell\\open\\command]`);
  expect(registration).not.toContain('{{');
});

it('settles in, is renewed and leaves as the installer asks', async () => {
  const quit = vi.fn();
  writeFileSync(at('Desktop/Pellamy.lnk'), '');
  mkdirSync(at(START_MENU), { recursive: true });
  writeFileSync(at(`${START_MENU}/Quenby.lnk`), 'made by the installer');
  expect(handleInstallerEvent('--squirrel-install', { quit })).toBe(true);
  expect(existsSync(at('Desktop/Pellamy.lnk'))).toBe(false);
  const command = Buffer.from('--processStart quenby.exe', 'utf16le');
  expect(readFileSync(at('Desktop/Quenby.lnk')).includes(command)).toBe(true);
  expect(readFileSync(at(`${START_MENU}/Quenby.lnk`), 'utf8')).toBe('made by the installer');
  const shortcuts = 'Update.exe --createShortcut quenby.exe --shortcut-locations Desktop,StartMenu';
  await vi.waitFor(() => {
    expect(calls()).toContain(shortcuts);
    expect(
      calls().filter(call => call.includes('/v DisplayName /t REG_SZ /d Quenby')),
    ).toHaveLength(1);
    expect(imported()).toHaveLength(1);
  });
  rmSync(at('calls'));
  handleInstallerEvent('--squirrel-updated', { quit });
  await vi.waitFor(() => expect(calls()).toContain(shortcuts));
  handleInstallerEvent('--squirrel-uninstall', { quit });
  await vi.waitFor(() => expect(calls()).toContain('Update.exe --removeShortcut quenby.exe'));
  handleInstallerEvent('--squirrel-obsolete', { quit });
  expect(quit).toHaveBeenCalledTimes(4);
  expect(handleInstallerEvent('--background', { quit })).toBe(false);
});

it('updates only where the installer has put it', async () => {
  const { AutoupdateImplWin32 } = await import('./autoupdate-impl-win32');
  const updater = Object.assign(new (await import('node:events')).EventEmitter(), {
    setFeedURL: vi.fn(),
    checkForUpdates: () => void updater.emit('update-downloaded', {}, 'notes', 'Quenby 2.0'),
    quitAndInstall: vi.fn(),
  });
  const installed = new AutoupdateImplWin32(() => updater);
  const heard = vi.fn();
  installed.on('update-downloaded', heard).setFeedURL('https://updates.example/win-x64');
  installed.checkForUpdates();
  expect(heard).toHaveBeenCalledWith({}, 'notes', 'Quenby 2.0');
  expect(updater.setFeedURL).toHaveBeenCalledWith({ url: 'https://updates.example/win-x64' });
  expect(installed.quitAndInstall()).toBe(true);

  rmSync(at('Update.exe'));
  const copy = new AutoupdateImplWin32(() => updater);
  copy.setFeedURL('https://updates.example/win-x64');
  expect([copy.supportsUpdates(), copy.quitAndInstall()]).toEqual([false, false]);
});
