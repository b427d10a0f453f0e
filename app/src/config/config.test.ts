/*
 * Runs Config against a real ConfigPersistenceManager in a temporary folder, so that a change goes
 * through the schema check, the stored settings and back into Config's own copy. Each test gets a
 * new folder, manager and Config, while the mock that collects reported errors is shared and
 * cleared. The manager's revision serves as a counter of writes: tests compare it before and after
 * a call to see whether anything was stored.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ConfigPersistenceManager } from '../browser/config-persistence-manager';
import { Config } from './config';
import { configSchema } from './config-schema';
import { splitKeyPath } from './key-paths';

/**
 * Two levels above this folder, which is `app`.
 */
const resourcePath = fileURLToPath(new URL('../..', import.meta.url));

let folder: string;
let persistence: ConfigPersistenceManager;
let config: Config;
const reported = vi.fn();

// The order matters: the manager must have loaded before Config asks it for raw values. The last
// load() is needed because setSchema returns without loading when the stored settings already
// conform, which would leave config.settings empty.
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  reported.mockClear();
  folder = await mkdtemp(join(tmpdir(), 'quenby-config-'));
  persistence = new ConfigPersistenceManager({
    configDirPath: folder,
    resourcePath,
    dialogs: { messageBox: () => Promise.reject(new Error('No box was expected')) },
    quit: () => {},
  });
  await persistence.load();
  config = new Config(persistence, reported);
  // Cloned because a later setSchema('my-package', …) adds to this tree, and configSchema() hands
  // out the same object each time.
  config.setSchema(undefined, structuredClone(configSchema()));
  config.load();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await rm(folder, { recursive: true });
});

// An escaped dot does not split, and its backslash stays in the key.
describe('splitKeyPath', () => {
  it.each([
    ['core.workspace.mode', ['core', 'workspace', 'mode']],
    ['a\\.b.c', ['a\\.b', 'c']],
    ['.a', ['', 'a']],
    ['', ['']],
  ])('parts %j', (keyPath, keys) => expect(splitKeyPath(keyPath)).toEqual(keys));

  it.each(['__proto__.isAdmin', 'a.constructor.prototype'])('refuses %j', keyPath => {
    expect(() => splitKeyPath(keyPath)).toThrow('cannot be part of a key path');
  });
});

describe('Config', () => {
  // Only `mode` is stored, and get() lays it over the 11 workspace defaults. Asked for `core`, it
  // merges the keys of `core` alone, so the stored workspace replaces the default one whole.
  it('fills what is missing from the defaults, one level deep', () => {
    config.set('core.workspace', { mode: 'split' });
    const workspace = config.get('core.workspace');
    expect(workspace).toMatchObject({ mode: 'split', unifiedInbox: true, interfaceZoom: 1 });
    expect(Object.keys(workspace)).toHaveLength(11);
    expect(config.get('core').workspace).toEqual({ mode: 'split' });
  });

  it('gives copies, so that nobody changes a setting by accident', () => {
    config.get('core.disabledPackages').push('everything');
    expect(config.get('core.disabledPackages')).not.toContain('everything');
  });

  // Values are coerced or trimmed to fit the schema before they are stored, and set() still
  // returns true. The path is split first because toHaveProperty would otherwise part the escaped
  // key at its dot.
  it.each([
    ['core.reading.markAsReadDelay', '2000', 2000],
    ['core.workspace.systemTray', 'TRUE', true],
    ['core.workspace.unifiedAccountIds', ['a', 5, 'b'], ['a', 'b']],
    [
      'core.workspace',
      { mode: 'grid', use24HourClock: true },
      { use24HourClock: true }, // one bad value costs itself only
    ],
    ['calendar.colors.a\\.b', '#fff', '#fff'], // no schema: stored as it is
  ])('stores %s = %j as %j', (keyPath, value, stored) => {
    expect(config.set(keyPath, value)).toBe(true);
    expect(config.settings).toHaveProperty(splitKeyPath(keyPath), stored);
  });

  // The check throws before setRawValue is reached, hence the unchanged revision.
  it.each([
    ['core.reading.markAsReadDelay', 1000, 'is not one of [0,500,2000,-1]'],
    ['core.workspace.systemTray', 1, "must be a boolean or the string 'true' or 'false'"],
    ['core.keymapTemplate', 5, 'must be a string'],
  ])('refuses %s = %j and says why', (keyPath, value, reason) => {
    const before = persistence.revision;
    expect(config.set(keyPath, value)).toBe(false);
    expect(persistence.revision).toBe(before);
    expect(reported.mock.lastCall![0].message).toContain(reason);
  });

  // `identity` has no schema, so null reaches the storage and the key goes. unset() writes the
  // default out: `mode` is stored as 'list', not removed.
  it('removes what has no default, and stores a default when asked to', () => {
    config.set('identity', { id: 'x' });
    config.set('identity', null);
    config.set('core.workspace.mode', 'split');
    config.unset('core.workspace.mode');
    expect(config.settings).not.toHaveProperty('identity');
    expect(config.settings.core.workspace.mode).toBe('list');
  });

  // The list goes from ['b'] to ['b', 'c'], then ['a', 'b', 'c'], then ['a', 'c'].
  it('changes lists by one element', () => {
    config.set('core.workspace.unifiedAccountIds', ['b']);
    expect(config.pushAtKeyPath('core.workspace.unifiedAccountIds', 'c')).toBe(2);
    expect(config.unshiftAtKeyPath('core.workspace.unifiedAccountIds', 'a')).toBe(3);
    expect(config.removeAtKeyPath('core.workspace.unifiedAccountIds', 'b')).toEqual(['a', 'c']);
    expect(config.get('core.workspace.unifiedAccountIds')).toEqual(['a', 'c']);
    expect(() => config.pushAtKeyPath('core.keymapTemplate', 'x')).toThrow(
      'Config.pushAtKeyPath is intended for array values. Value "Gmail" is not an array.',
    );
  });

  // observe() gives the first 'list' at once. The theme and the repeated 'list' leave the compared
  // value equal, so nobody is called. 'split' reaches both listeners in the order they were added,
  // and the final 'list' only the one not disposed.
  it('tells listeners of changes of their own value only, before the call returns', () => {
    const heard: unknown[] = [];
    const subscription = config.onDidChange('core.workspace.mode', change => heard.push(change));
    config.observe('core.workspace.mode', mode => heard.push(mode));
    config.set('core.theme', 'ui-dark');
    config.set('core.workspace.mode', 'list'); // as it was by default
    config.set('core.workspace.mode', 'split');
    subscription.dispose();
    config.set('core.workspace.mode', 'list');
    expect(heard).toEqual(['list', { oldValue: 'list', newValue: 'split' }, 'split', 'list']);
  });

  // The announcement sits in transact's `finally`: both values are already stored when the error
  // is thrown, so listeners must hear of them although the error goes on to the caller.
  it('tells of a transaction once, also when it fails halfway', () => {
    const heard = vi.fn();
    config.onDidChange('calendar', heard);
    const fail = () =>
      config.transact(() => {
        config.set('calendar.a', 1);
        config.set('calendar.b', 2);
        expect(heard).not.toHaveBeenCalled();
        throw new Error('halfway');
      });
    expect(fail).toThrow('halfway');
    expect(heard.mock.calls).toEqual([[{ oldValue: undefined, newValue: { a: 1, b: 2 } }]]);
  });

  // 'huge' is not in the enum and is dropped, so get() falls back to 'small'; `colour` is unknown
  // to the schema and stays. That takes one write. The same schema again finds nothing to drop and
  // leaves the revision alone.
  it('drops stored values that a new schema does not allow, and writes only then', () => {
    config.set('my-package', { size: 'huge', colour: 'red' });
    const before = persistence.revision;
    const size = { type: 'string', enum: ['small', 'large'], default: 'small' };
    config.setSchema('my-package', { type: 'object', properties: { size } });
    expect(config.get('my-package')).toEqual({ size: 'small', colour: 'red' });
    expect(persistence.settings['my-package']).toEqual({ colour: 'red' });
    expect(persistence.revision).toBe(before + 1);

    config.setSchema('my-package', { type: 'object', properties: { size } });
    expect(persistence.revision).toBe(before + 1);
  });
});
