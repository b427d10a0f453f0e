/*
 * Runs the Windows updater against a made-up installation in a temporary folder, where shell
 * scripts stand in for Update.exe, reg.exe and elevate.cmd. Each script adds its call to one file,
 * and the tests read that file to learn what was asked of Windows. The updater works out its
 * folders while it loads, so the environment and execPath are set first and the modules are
 * imported afresh for each test. Many programs are started detached, which is why their calls are
 * polled for.
 */
import { EventEmitter } from 'node:events';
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
import type { AutoupdateImplBase } from './autoupdate-impl-base';

const sources = fileURLToPath(new URL('../../../windows', import.meta.url));
const { execPath } = process;
const START_MENU = 'Microsoft/Windows/Start Menu/Programs';
let root: string;
let WindowsUpdater: typeof import('./windows-updater').WindowsUpdater;
let handleInstallerEvent: typeof import('./installer-events').handleInstallerEvent;

/**
 * An installed version, with programs that note how they were called and what files they got. They answer
 * with the content of the file that has the name of their first option.
 */
beforeEach(async () => {
  root = mkdtempSync(join(os.tmpdir(), 'quenby-windows-'));
  const resources = join(root, 'app-1.0', 'resources');
  for (const folder of [resources, at('System32'), at('Desktop')])
    mkdirSync(folder, { recursive: true });
  // The real templates are used, so the tests also notice a placeholder that the updater does not
  // fill.
  for (const name of ['quenby-mailto-registration.reg', 'quenby-mailto-default.reg']) {
    copyFileSync(join(sources, name), join(resources, name));
  }
  for (const name of ['Update.exe', 'System32/reg.exe', 'app-1.0/resources/elevate.cmd']) {
    // The last command decides the status: once a file named "broken" exists in the root, each of
    // these programs ends with 1. A missing answer file does no harm, since the status of cat is
    // passed over.
    const script = `#!/bin/sh
cd '${root}'
printf '%s\\n' "\${0##*/} $*" >> calls
cat -- "$1" 2> /dev/null
test ! -e broken`;
    writeFileSync(at(name), script, { mode: 0o700 });
  }
  // Shortcuts, the registry tool and temporary .reg files all end up below the root by this, and
  // go away with it.
  for (const name of ['USERPROFILE', 'APPDATA', 'SystemRoot', 'TMPDIR']) vi.stubEnv(name, root);
  // The updater takes the folder above app-1.0 as the root, so it finds Update.exe there, and
  // quenby.exe as its own name.
  process.execPath = join(root, 'app-1.0', 'quenby.exe');
  vi.resetModules(); // the module finds its place while it loads
  ({ WindowsUpdater } = await import('./windows-updater'));
  ({ handleInstallerEvent } = await import('./installer-events'));
});
afterEach(() => {
  process.execPath = execPath;
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  // Without this, modules that import release by name would keep the mocked one after the mock is
  // restored.
  syncBuiltinESMExports();
  // A detached program may still be writing its call while the folder is removed, hence the
  // retries.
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

// The number of roots is also the number of calls expected. Windows 7 makes two, the registration
// and then the defaults, and the empty string only holds the place of the second.
it.each([
  ['10.0.19045', true, false, ['HKEY_CURRENT_USER'], 'reg.exe import'],
  ['6.1.7601', true, true, ['HKEY_LOCAL_MACHINE', ''], 'elevate.cmd'],
  ['6.1.7601', false, false, [], undefined],
])('on Windows %s, with rights %s, is the default: %s', async (...row) => {
  const [release, allowEscalation, isDefault, roots, program] = row;
  vi.spyOn(os, 'release').mockReturnValue(release);
  // The updater imports release by name; this carries the spy on the os object over to that
  // import.
  syncBuiltinESMExports();
  const options = { allowEscalation, registerDefaultIfPossible: true };
  expect(await WindowsUpdater.createRegistryEntries(options)).toBe(isDefault);
  expect(calls()).toHaveLength(roots.length);
  if (!program) return;
  expect(calls()[0]).toContain(program);
  const [registration] = imported();
  expect(registration).toMatch(/^\ufeffWindows Registry Editor/);
  expect(registration).toContain(`[${roots[0]}\\SOFTWARE\\RegisteredApplications]`);
  // The slash comes from join on the system that runs the test; the doubled backslash is how a
  // .reg file writes a single one.
  expect(registration).toContain(`${root}/app-1.0\\\\quenby.exe`);
  expect(registration).toContain(`[${roots[0]}\\SOFTWARE\\Classes\\quenby\\shell\\open\\command]`);
  expect(registration).not.toContain('{{');
});

it('settles in, is renewed and leaves as the installer asks', async () => {
  const quit = vi.fn();
  writeFileSync(at('Desktop/Pellamy.lnk'), '');
  mkdirSync(at(START_MENU), { recursive: true });
  // An existing shortcut must survive, while the desktop, which has none, gets one.
  writeFileSync(at(`${START_MENU}/Quenby.lnk`), 'made by the installer');
  expect(handleInstallerEvent('--squirrel-install', { quit })).toBe(true);
  expect(existsSync(at('Desktop/Pellamy.lnk'))).toBe(false);
  const command = Buffer.from('--processStart quenby.exe', 'utf16le');
  expect(readFileSync(at('Desktop/Quenby.lnk')).includes(command)).toBe(true);
  expect(readFileSync(at(`${START_MENU}/Quenby.lnk`), 'utf8')).toBe('made by the installer');
  const shortcuts = 'Update.exe --createShortcut quenby.exe --shortcut-locations Desktop,StartMenu';
  // No picture lies among the resources, so DisplayName is the only identity entry. With the
  // shortcut and the import that makes three calls, in no certain order.
  await vi.waitFor(() => {
    expect(calls()).toContain(shortcuts);
    expect(
      calls().filter(call => call.includes('/v DisplayName /t REG_SZ /d Quenby')),
    ).toHaveLength(1);
    expect(imported()).toHaveLength(1);
  });
  // All three calls have arrived by now, so what is found later can only come from the next event.
  rmSync(at('calls'));
  handleInstallerEvent('--squirrel-updated', { quit });
  await vi.waitFor(() => expect(calls()).toContain(shortcuts));
  handleInstallerEvent('--squirrel-uninstall', { quit });
  await vi.waitFor(() => expect(calls()).toContain('Update.exe --removeShortcut quenby.exe'));
  handleInstallerEvent('--squirrel-obsolete', { quit });
  expect(quit).toHaveBeenCalledTimes(4);
  expect(handleInstallerEvent('--background', { quit })).toBe(false);
});

/** The events of a check, to the one that ends it. */
async function checkOf(updater: AutoupdateImplBase): Promise<unknown[]> {
  const heard: unknown[] = [];
  const endings = ['error', 'update-not-available', 'update-downloaded'] as const;
  // Listening starts before the check, so that an event sent at once is not missed. The waiting
  // goes on only after all listeners have run, so the ending itself is in the list too.
  const end = new Promise<void>(resolve => {
    for (const name of endings) updater.on(name, () => resolve());
  });
  for (const name of [...endings, 'checking-for-update', 'update-available'] as const)
    updater.on(name, (...news: unknown[]) => heard.push([name, ...news]));
  updater.checkForUpdates();
  await end;
  await new Promise(setImmediate); // the next check can begin then
  updater.removeAllListeners();
  return heard;
}

it('has the update program install a newer release, and starts that', async () => {
  const { AutoupdateImplWin32 } = await import('./autoupdate-impl-win32');
  // A restart needs both halves of the host: quit, and the will-exit event to wait for.
  const host = Object.assign(new EventEmitter(), { quit: vi.fn() });
  const updater = new AutoupdateImplWin32(host as never);
  const feed = 'https://updates.example/win-x64';
  updater.setFeedURL(feed);
  // The fake Update.exe prints the file named like its first option. The numbers before the JSON
  // imitate progress, and the line ends as on Windows.
  const answer = (releasesToApply: readonly object[]) =>
    writeFileSync(at('--checkForUpdate'), `33\n100\n${JSON.stringify({ releasesToApply })}\r\n`);

  answer([]);
  expect(await checkOf(updater)).toEqual([['checking-for-update'], ['update-not-available']]);
  expect(updater.quitAndInstall()).toBe(false);

  // Of several releases the last one gives the version and the notes.
  answer([{ version: '1.1.0' }, { version: '1.2.0', releaseNotes: 'Faster' }]);
  const isReady = ['update-downloaded', {}, 'Faster', '1.2.0'];
  expect(await checkOf(updater)).toEqual([['checking-for-update'], ['update-available'], isReady]);
  expect(calls().at(-1)).toBe(`Update.exe --update ${feed}`);
  // An update that is already installed stays ready, even when a later check finds nothing newer.
  answer([]);
  expect(await checkOf(updater)).toEqual([['checking-for-update'], isReady]);

  expect(updater.quitAndInstall()).toBe(true);
  expect(host.quit).toHaveBeenCalled();
  // The mocked quit ends nothing, so the test sends the event itself; Update.exe is started only
  // after it.
  host.emit('will-exit');
  const restart = 'Update.exe --processStartAndWait quenby.exe';
  await vi.waitFor(() => expect(calls()).toContain(restart));
});

it.each([
  ['fails', 'Command failed: 1', () => writeFileSync(at('broken'), '')],
  ['says something else', 'did not tell its releases: 100', () => {}],
])('reports an update program that %s', async (_case, message, spoil) => {
  const { AutoupdateImplWin32 } = await import('./autoupdate-impl-win32');
  const updater = new AutoupdateImplWin32(new EventEmitter() as never);
  updater.setFeedURL('https://updates.example/win-x64');
  // Progress without any JSON after it. The first case fails earlier, by its status.
  writeFileSync(at('--checkForUpdate'), '100\n');
  spoil();
  const error = expect.objectContaining({ message: expect.stringContaining(message) });
  expect((await checkOf(updater)).at(-1)).toEqual(['error', error]);
  expect(updater.quitAndInstall()).toBe(false);
});

it('does not update a copy that nobody has installed', async () => {
  const { AutoupdateImplWin32 } = await import('./autoupdate-impl-win32');
  rmSync(at('Update.exe'));
  const updater = new AutoupdateImplWin32(new EventEmitter() as never);
  updater.setFeedURL('https://updates.example/win-x64');
  expect(updater.supportsUpdates()).toBe(false);
  // Not even the start of a check is announced.
  expect(await checkOf(updater)).toEqual([['update-not-available']]);
});
