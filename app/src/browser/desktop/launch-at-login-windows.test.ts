/*
 * Runs the service against a shell script that stands in for reg.exe and keeps each registry value
 * as a file below a temporary folder. The tests load the module afresh each time, because it
 * derives the update program's path from process.execPath while loading. They then call the
 * service and look at the files that the script has left.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

/**
 * The script names a file after key and value name, with each backslash turned into an underscore,
 * so these constants must match that pattern.
 */
const COMMAND = 'HKCU_Software_Microsoft_Windows_CurrentVersion_Run_Quenby';
const CHOICE = 'HKCU_Software_Microsoft_Windows_CurrentVersion_Explorer_StartupApproved_Run_Quenby';
const { execPath } = process;
let root: string;
let windows: typeof import('./launch-at-login-windows');

/** Keeps the registry as the real tool does, one file per value, and fails for those that are missing. */
const REGISTRY_TOOL = `#!/bin/sh
cd "$(dirname "$0")" || exit 2
file=$(printf '%s_%s' "$2" "$4" | tr '\\\\' _)
case "$1" in
  add) sleep 0.05; printf '\\r\\n%s\\r\\n    %s    %s    %s\\r\\n' "$2" "$4" "$6" "$8" > "$file";;
  query) cat "$file";;
  delete) rm "$file";;
esac 2>/dev/null`;

beforeEach(async () => {
  root = mkdtempSync(join(tmpdir(), 'quenby-windows-'));
  mkdirSync(join(root, 'System32'));
  writeFileSync(join(root, 'System32', 'reg.exe'), REGISTRY_TOOL, { mode: 0o700 });
  for (const name of ['APPDATA', 'SystemRoot']) vi.stubEnv(name, root);
  process.execPath = join(root, 'Jörg', 'app-1.0', 'quenby.exe');
  vi.resetModules(); // the module finds its place while it loads
  windows = await import('./launch-at-login-windows');
});
afterEach(() => {
  process.execPath = execPath;
  vi.unstubAllEnvs();
  rmSync(root, { recursive: true });
});

const valueOf = (name: string) => join(root, 'System32', name);

it('starts at login through the update program of the installer', async () => {
  const { launchAtLoginOnWindows: service } = windows;
  // Nothing creates Update.exe here, so the service counts as unavailable, yet its registry calls
  // work all the same.
  expect([service.isAvailable(), await service.isOn()]).toEqual([false, false]);
  await service.turnOn();
  expect(await service.isOn()).toBe(true);
  expect(readFileSync(valueOf(COMMAND), 'utf8')).toContain(
    `"${root}/Jörg/Update.exe" --processStart quenby.exe --process-start-args "--background"`,
  );
  // Somebody who cannot make up their mind.
  await Promise.all([service.turnOff(), service.turnOn(), service.turnOff()]);
  // The last call wins only because calls queue up: the script's add sleeps first, so a delete
  // running beside it would finish too early and the value would stay.
  expect([await service.isOn(), existsSync(valueOf(COMMAND))]).toEqual([false, false]);
});

it.each([
  ['02', true],
  ['03', false],
])('knows what Windows has noted as the choice of the person: %s', async (mark, isOn) => {
  const { launchAtLoginOnWindows: service } = windows;
  await service.turnOn();
  // An odd second hex digit means switched off: 02 leaves the command in force, 03 blocks it.
  writeFileSync(valueOf(CHOICE), `    Quenby    REG_BINARY    ${mark}0000001A2B\r\n`);
  expect(await service.isOn()).toBe(isOn);
  // Turning it on also deletes the mark, or 03 would still say no.
  await service.turnOn();
  expect(await service.isOn()).toBe(true);
});

it('takes the place of the shortcut that started it under its former name', async () => {
  const { launchAtLoginOnWindows: service, replaceFormerShortcut } = windows;
  // Without a former shortcut nothing is turned on.
  await replaceFormerShortcut();
  expect(await service.isOn()).toBe(false);
  const folder = join(root, 'Microsoft/Windows/Start Menu/Programs/Startup');
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'Pellamy.lnk'), '');
  await replaceFormerShortcut();
  expect([await service.isOn(), existsSync(join(folder, 'Pellamy.lnk'))]).toEqual([true, false]);
});
