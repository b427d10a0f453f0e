/*
 * Runs `Shell` against a real session bus and real child processes. Each test gets its own bus and
 * temporary folder, and the bus address goes into the environment for whoever connects to the
 * session bus. Programs of the desktop are replaced by scripts in the folder, which write down
 * what they were to open.
 */
import * as library from '@homebridge/dbus-native';
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startSessionBus, type SessionBus } from '../testing/session-bus';
import { Shell } from './shell';

let bus: SessionBus;
let folder: string;

beforeEach(async () => {
  bus = await startSessionBus({ keyring: false });
  folder = await mkdtemp(join(tmpdir(), 'quenby-shell-'));
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', bus.address);
});
afterEach(async () => {
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  await bus.stop();
  await rm(folder, { recursive: true });
});

/** A file manager that only remembers what it was to show. */
function startFileManager(): unknown[] {
  const shown: unknown[] = [];
  const name = 'org.freedesktop.FileManager1';
  const client = (library as any).sessionBus();
  client.exportInterface(
    { ShowItems: (addresses: string[]) => void shown.push(...addresses) },
    '/org/freedesktop/FileManager1',
    { name, methods: { ShowItems: ['ass', ''] } },
  );
  client.requestName(name, 0);
  return shown;
}

it('selects a file in the file manager', async () => {
  const shown = startFileManager();
  new Shell(() => {}).showItemInFolder('/home/ann/100% ünïque#1.pdf');
  await vi.waitFor(() => expect(shown).toHaveLength(1), 5000);
  // A bare "%" becomes "%25" and "#" becomes "%23", which would otherwise begin a fragment and cut
  // the name short; "ü" becomes its two UTF-8 bytes, "%C3%BC".
  expect(shown).toEqual(['file:///home/ann/100%25%20%C3%BCn%C3%AFque%231.pdf']);
});

it('opens the folder when no file manager can select', async () => {
  const opened = join(folder, 'opened');
  await writeFile(join(folder, 'xdg-open'), `#!/bin/sh\nprintf %s "$1" > '${opened}'\n`);
  await chmod(join(folder, 'xdg-open'), 0o700);
  // The folder comes first so that its script wins; the rest of PATH stays because the script is
  // started through `sh`.
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  // Nobody has called `startFileManager` here, so the bus call fails and the parent folder is
  // opened instead.
  new Shell(() => {}).showItemInFolder('/home/ann/report.pdf');
  await vi.waitFor(async () => expect(await readFile(opened, 'utf8')).toBe('/home/ann'), 5000);
});

it('looks a word up in the dictionary of macOS', async () => {
  const opened = join(folder, 'opened');
  await writeFile(join(folder, 'open'), `#!/bin/sh\nprintf %s "$1" > '${opened}'\n`);
  await chmod(join(folder, 'open'), 0o700);
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'darwin' } }));
  const word = `dict://${encodeURIComponent('très bien')}`;
  await new Shell(() => {}).openExternal(word);
  // No polling is needed: `openExternal` has waited for the script to exit.
  expect(await readFile(opened, 'utf8')).toBe('dict://tr%C3%A8s%20bien');
  // With the real platform back, the same address has to be refused.
  vi.unstubAllGlobals();
  await expect(new Shell(() => {}).openExternal(word)).rejects.toThrow('not opened');
});
