import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { addToDockOnce } from './dock-entry';

let folder: string;

/** The tools of macOS: the first notes what it gets in a form that the test can read. */
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quenby-dock-'));
  const read = `#!/usr/bin/env python3
import json, plistlib, sys
entry = plistlib.loads(sys.argv[-1].encode(), fmt=plistlib.FMT_XML)
open('${folder}/written', 'a').write(json.dumps([*sys.argv[1:-1], entry]) + '\\n')`;
  const tools = { defaults: read, pkill: `#!/bin/sh\necho "$*" > '${folder}/ended'` };
  for (const [name, script] of Object.entries(tools))
    writeFileSync(join(folder, name), script, { mode: 0o700 });
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  rmSync(folder, { recursive: true });
});

function startFrom(execPath: string, platform = 'darwin') {
  const properties = { platform: { value: platform }, execPath: { value: execPath } };
  vi.stubGlobal('process', Object.create(process, properties));
}

const settings = (stored = new Map<string, unknown>()) => ({
  get: (name: string) => stored.get(name),
  set: (name: string, value: unknown) => stored.set(name, value).size > 0,
});

it('puts the installed program into the Dock, once', async () => {
  const config = settings();
  startFrom('/Applications/My Mail/Quenby.app/Contents/MacOS/quenby');
  addToDockOnce(config);
  addToDockOnce(config);
  await vi.waitFor(
    () => expect(readFileSync(join(folder, 'ended'), 'utf8')).toBe('Dock\n'),
    20_000,
  );
  const place = {
    _CFURLString: 'file:///Applications/My%20Mail/Quenby.app/',
    _CFURLStringType: 15,
  };
  const tile = {
    'file-type': 41,
    'file-label': 'Quenby',
    'bundle-identifier': 'com.quenby',
    'file-data': place,
  };
  expect(JSON.parse(readFileSync(join(folder, 'written'), 'utf8'))).toEqual([
    ...['write', 'com.apple.dock', 'persistent-apps', '-array-add'],
    { 'tile-type': 'file-tile', 'tile-data': tile },
  ]);
});

it.each([
  ['/Users/ann/Downloads/Quenby.app/Contents/MacOS/quenby', 'darwin'],
  ['/Applications/node', 'darwin'],
  ['/Applications/Quenby.app/quenby', 'linux'],
])('leaves the Dock alone when it runs as %s on %s', async (path, platform) => {
  const config = settings();
  startFrom(path, platform);
  addToDockOnce(config);
  expect(config.get('addedToDock')).toBeUndefined();
  expect(existsSync(join(folder, 'written'))).toBe(false);
});
