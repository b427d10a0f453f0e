/*
 * Runs the service against a temporary home folder, which homedir() takes from the stubbed HOME.
 * One test walks through turning it on and off, checks that either also removes the entry of the
 * former name, and has Python's own parser read the written property list.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { launchAtLoginOnMac as service } from './launch-at-login-mac';

const { argv } = process;
let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'quenby-home-'));
  vi.stubEnv('HOME', home);
});
afterEach(() => {
  process.argv = argv;
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true });
});

it('starts at login, in the background, by an entry that macOS can read', () => {
  const agents = join(home, 'Library/LaunchAgents');
  const former = join(agents, 'com.pellamy.plist');
  // The & and the <> must survive as XML text, and the third argument, a file, must not end up in
  // the entry.
  process.argv = ['', '/Applications/Mail & <More>/main.cjs', '/a/file.txt'];
  service.turnOff();
  expect(service.isOn()).toBe(false);

  mkdirSync(agents, { recursive: true });
  writeFileSync(former, '');
  service.turnOn();
  expect([service.isOn(), existsSync(former)]).toEqual([true, false]);
  const read =
    'import json, plistlib, sys; print(json.dumps(plistlib.load(open(sys.argv[1], "rb"))))';
  const entry = execFileSync('python3', ['-c', read, join(agents, 'com.quenby.plist')]);
  expect(JSON.parse(String(entry))).toEqual({
    Label: 'com.quenby',
    ProgramArguments: [process.execPath, ...process.execArgv, process.argv[1], '--background'],
    RunAtLoad: true,
  });

  writeFileSync(former, '');
  service.turnOff();
  // The second call finds no file and must still succeed.
  service.turnOff();
  expect([service.isOn(), existsSync(former)]).toEqual([false, false]);
});
