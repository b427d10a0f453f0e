import { mkdirSync, rmSync, rmdirSync } from 'node:fs';
import { mkdtemp, readFile, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { MessageBoxOptions } from '../platform/dialog-options';
import { ConfigPersistenceManager } from './config-persistence-manager';

/** Holds the template of a new directory, as the built program does. */
const resourcePath = fileURLToPath(new URL('../..', import.meta.url));
const template = join(resourcePath, 'dot-quenby', 'config.json');

let folder: string;
let configDirPath: string;
let configFile: string;
let boxes: MessageBoxOptions[];
/** The buttons that the person will press, by their labels. */
let presses: string[];
const quit = vi.fn();

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-config-'));
  configDirPath = join(folder, 'config');
  configFile = join(configDirPath, 'config.json');
  boxes = [];
  presses = [];
  quit.mockClear();
});
afterEach(() => rm(folder, { recursive: true }));

async function open(content?: string): Promise<ConfigPersistenceManager> {
  const dialogs = {
    async messageBox(options: MessageBoxOptions) {
      boxes.push(options);
      const response = options.buttons.indexOf(presses.shift()!);
      return { response, checkboxChecked: false };
    },
  };
  const manager = new ConfigPersistenceManager({ configDirPath, resourcePath, dialogs, quit });
  if (content !== undefined) await writeFile(configFile, content);
  await manager.load();
  return manager;
}

const modeOf = async (path: string) => ((await stat(path)).mode & 0o777).toString(8);

describe('ConfigPersistenceManager', () => {
  it('gives a new user a private directory with the settings of the template', async () => {
    await open();
    expect(await readFile(configFile, 'utf8')).toBe(await readFile(template, 'utf8'));
    expect([await modeOf(configDirPath), await modeOf(configFile)]).toEqual(['700', '600']);
  });

  it('writes every change at once, and nothing but the settings', async () => {
    const manager = await open('{"*":{"b":{"c":1},"a":2}}');
    manager.setRawValue('b.d', ['x']);
    manager.setRawValue('a', null);
    expect(await readFile(configFile, 'utf8')).toBe(
      JSON.stringify({ '*': { b: { c: 1, d: ['x'] } } }, null, 2),
    );
    expect(await readdir(configDirPath)).toEqual(['config.json']);
    expect(await modeOf(configFile)).toBe('600');
  });

  it.each([
    ['', 'has incorrect JSON formatting or is empty'],
    ['{"*": {"env": ', 'has incorrect JSON formatting or is empty'],
    ['{}', 'config json appears empty'],
    ['{"*": {}}', 'We were unable to read the file'],
  ])('leaves %j as it is when its user wants to mend it', async (content, reason) => {
    presses = ['Quit'];
    const manager = await open(content);
    expect(boxes[0]!.detail).toContain(reason);
    expect(quit).toHaveBeenCalledOnce();
    expect(manager.userWantsToPreserveErrors).toBe(true);

    manager.setRawValue('core.theme', 'ui-dark'); // somebody who hasn't heard of it yet
    expect(await readFile(configFile, 'utf8')).toBe(content);
  });

  it('starts over from the template when asked to, and not before', async () => {
    presses = ['Try Again', 'Reset Configuration'];
    const manager = await open('{');
    expect(boxes).toHaveLength(2);
    expect(manager.settings.env).toBe('production');
    expect(await readFile(configFile, 'utf8')).toBe(await readFile(template, 'utf8'));
  });

  it('asks once when it cannot write, and then writes all that has changed', async () => {
    const manager = await open();
    presses = ['Try Again'];
    rmSync(configFile);
    mkdirSync(configFile); // nothing can take the place of a folder
    manager.setRawValue('first', 1);
    manager.setRawValue('second', 2);
    rmdirSync(configFile);

    await vi.waitFor(async () => {
      const written = JSON.parse(await readFile(configFile, 'utf8'))['*'];
      expect(written).toMatchObject({ first: 1, second: 2 });
    });
    expect(boxes.map(({ message }) => message)).toEqual(['Failed to save "config.json"']);
    expect((await readdir(configDirPath)).filter(name => name.endsWith('.bak'))).toEqual([]);
  });

  it('writes what has changed when that works again, though nobody asked for another try', async () => {
    const manager = await open();
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    presses = ['Okay'];
    rmSync(configFile);
    mkdirSync(configFile);
    manager.setRawValue('first', 1);
    await vi.advanceTimersByTimeAsync(40_000);
    rmdirSync(configFile);
    await vi.advanceTimersByTimeAsync(40_000);
    vi.useRealTimers();
    expect(JSON.parse(await readFile(configFile, 'utf8'))['*']).toMatchObject({ first: 1 });
    expect(boxes).toHaveLength(1);
  });

  it('writes at the end what did not work before, also while its user is being asked', async () => {
    const manager = await open();
    rmSync(configFile);
    mkdirSync(configFile);
    manager.setRawValue('first', 1);
    rmdirSync(configFile);
    manager.saveLast();
    expect(JSON.parse(await readFile(configFile, 'utf8'))['*']).toMatchObject({ first: 1 });
  });

  it('keeps the stored secrets out of everybody else’s reach', async () => {
    const manager = await open('{"*":{"credentials":"sealed","theme":"light"}}');
    for (const keyPath of ['credentials', 'credentials.data', 'unreadableCredentials']) {
      expect(() => manager.setRawValue(keyPath, null)).toThrow('credential store');
    }
    manager.setSettings({ theme: 'dark', unreadableCredentials: ['forged'] });
    expect(manager.settings).toEqual({ theme: 'dark', credentials: 'sealed' });
  });
});
