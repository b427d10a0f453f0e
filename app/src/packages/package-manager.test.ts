/*
 * Runs the package manager inside started clients, against package folders written to the bed's
 * configuration directory. `put` writes the files, `start` launches a client and waits until its
 * default window has loaded, and the tests then read the state through `AppEnv` in the page. One
 * bed serves all tests, so a package that one test writes is still on disk for those after it,
 * whereas the client is stopped after each test.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import type { Client } from '../../../testing/client';
import { makeClientBed, type ClientBed } from '../../../testing/client-bed';

vi.setConfig({ testTimeout: 60_000 });

/** A package of the person's own, with everything that one can have. */
const NOTES = {
  'package.json': JSON.stringify({
    name: 'notes',
    main: './lib/main',
    syncInit: true,
    windowTypes: { default: true, composer: true },
    engines: { quenby: '*' },
  }),
  'lib/main.js': `
    const { ComponentRegistry, React, WorkspaceStore } = require('quenby-exports');
    const { heading } = require('../texts');
    const Notes = () => React.createElement('h1', null, heading);
    Notes.displayName = 'Notes';
    module.exports = {
      activate: () => ComponentRegistry.register(Notes, { role: 'Notes' }),
      deactivate: () => ComponentRegistry.unregister(Notes),
      config: { color: { type: 'string', default: 'yellow' } },
    };`,
  'texts.json': '{ "heading": "My notes" }',
  'keymaps/notes.json': '{ "notes:add": "mod+alt+n" }',
  'menus/notes.json': '{ "menu": [{ "label": "Notes", "submenu": [{ "command": "notes:add" }] }] }',
};
/**
 * `more` is spread last and so can override the rest; `main: undefined` removes the key, because
 * `JSON.stringify` drops undefined values.
 */
const manifest = (name: string, more: object = {}) =>
  JSON.stringify({ name, main: 'main', syncInit: true, engines: { quenby: '*' }, ...more });
const PLAIN_MODULE = 'exports.activate = exports.deactivate = () => {};';

let bed: ClientBed;
let client: Client;

beforeAll(async () => {
  bed = await makeClientBed();
  await put('packages/notes', NOTES);
});
afterEach(() => client.stop());
afterAll(() => bed.remove());

/**
 * Adds or overwrites files and deletes none, so a second call for the same folder extends it.
 * Names may contain subfolders, hence the `mkdir` for each file.
 */
async function put(folder: string, files: Readonly<Record<string, string>>) {
  for (const [name, text] of Object.entries(files)) {
    const path = join(bed.configDir, folder, name);
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, text);
  }
}

/**
 * Leaves the client in the shared variable, where `afterEach` finds it. `AppEnv` may not exist yet
 * on the first look, hence the optional chaining.
 */
async function start(...args: string[]): Promise<Page> {
  client = await bed.start(...args);
  const page = await client.window('default');
  await page.waitForFunction(() => globalThis.AppEnv?.loadTime);
  return page;
}

const activePackages = (page: Page) =>
  page.evaluate(() => AppEnv.packages.getActivePackages().map(({ name }) => name));

/** Gives the name of the package, or what went wrong. */
const install = (page: Page, folder: string) =>
  page.evaluate(
    path =>
      new Promise(resolve =>
        AppEnv.packages.installPackageFromPath(path, (error, name) =>
          resolve(error?.message ?? name),
        ),
      ),
    join(bed.configDir, folder),
  );

it('runs the person’s own packages, whatever is wrong with some of them', async () => {
  // Names a main module that does not exist, so it cannot activate, yet it must still be found by
  // its name.
  await put('packages/onboarding', { 'package.json': manifest('onboarding') });
  // Keymaps are loaded before the main module runs, so this binding is already registered when
  // `activate` throws. `disposeAll` has to withdraw it, which is why its keys are expected to be
  // `[]`.
  await put('packages/broken', {
    'package.json': manifest('broken'),
    'main.js': 'exports.activate = () => { throw new Error("no idea") }',
    'keymaps/broken.json': '{ "broken:do": "mod+alt+b" }',
  });
  await put('packages/cut-off', { 'package.json': manifest('cut-off'), 'main.js': 'function (' });
  // The slash fails `isValidPackageName`, so the `Package` constructor throws and `packageIn`
  // skips the folder.
  await put('packages/unsafe', { 'package.json': manifest('../unsafe') });
  await put('packages/working', {
    'package.json': manifest('working'),
    // Fails with a copy of the library other than the client's own.
    'main.js': `
      const { Rx } = require('quenby-exports');
      exports.activate = () => Rx.Observable.fromConfig('core.theme').subscribe();`,
  });
  const page = await start();

  const active = await activePackages(page);
  expect(active).toEqual(expect.arrayContaining(['notes', 'working']));
  expect(active).not.toEqual(expect.arrayContaining(['broken']));
  const found = await page.evaluate(() => {
    const { packages, keymaps, menu, config } = AppEnv;
    return {
      replaced: packages.getPackageNamed('onboarding')!.directory,
      keys: ['notes:add', 'broken:do'].map(command => keymaps.getBindingsForCommand(command)),
      menu: menu.template.at(-1)!.label,
      color: config.get('notes.color'),
    };
  });
  expect(found).toEqual({
    replaced: join(bed.configDir, 'packages/onboarding'),
    keys: [['mod+alt+n'], []],
    menu: 'Notes',
    color: 'yellow',
  });

  // The spare window takes its purpose's packages along.
  await page.evaluate(() => AppEnv.newWindow({ windowKey: 'letter', windowType: 'composer' }));
  const letter = await client.window('letter');
  await expect.poll(() => activePackages(letter)).toContain('notes');
});

it('leaves them out in safe mode', async () => {
  const page = await start('--safe');
  const places = await page.evaluate(() =>
    AppEnv.packages.getAvailablePackages().map(({ directory }) => directory),
  );
  // Built-in packages may still be listed; only places below the configuration directory count
  // here.
  expect(places.filter(place => place.startsWith(bed.configDir))).toEqual([]);
});

it('runs packages in their source form for those who work on them, and for nobody else', async () => {
  await put('packages/typed', {
    'package.json': manifest('typed'),
    'main.ts': 'export const activate = (): void => {}; export const deactivate = activate;',
  });
  const page = await start();
  // The default window refuses the `.ts` module with this dialog and an error, so the activation
  // fails and the package does not stay active.
  await client.dialog('Plugin must be compiled');
  expect(await activePackages(page)).not.toContain('typed');
  // `start` overwrites `client`, and `afterEach` would then stop only the second one.
  await client.stop();
  expect(await activePackages(await start('--dev'))).toContain('typed');
});

it('installs a package over its former version, which stays when that fails', async () => {
  await put('downloads/lists', {
    'package.json': manifest('lists'),
    'main.js': PLAIN_MODULE,
  });
  const page = await start();
  expect(await install(page, 'downloads/lists')).toBe('lists');
  expect(await activePackages(page)).toContain('lists');
  // This file exists only in the installed copy and `new.txt` only in the download, so finding
  // both afterwards shows that the update merges the two folders.
  await put('packages/lists', { 'own.txt': 'mine' });
  await put('downloads/lists', { 'new.txt': 'new' });
  expect(await install(page, 'downloads/lists')).toBe('lists');
  expect(await install(page, 'packages/lists')).toBe('lists'); // the place itself
  for (const name of ['own.txt', 'new.txt', 'main.js']) {
    await readFile(join(bed.configDir, 'packages/lists', name));
  }

  // Has a valid name but no `engines`, so it gets past reading the manifest and fails at the
  // engine check.
  await put('downloads/old', { 'package.json': '{"name": "old"}' });
  expect(await install(page, 'downloads/old')).toContain('has not been upgraded');
  // The parent folder exists but has no manifest of its own, which makes the reading itself fail.
  expect(await install(page, 'downloads')).toContain("doesn't contain a package.json");
});

it('shows a theme that has just been installed in all windows', async () => {
  await put('downloads/rose', {
    'package.json': manifest('rose', { theme: 'ui', main: undefined }),
    'styles/theme-colors.less': `@import 'base/theme-colors'; @paper: #fff0f3;`,
  });
  const page = await start();
  const openWindow = async (windowKey: string) => {
    await page.evaluate(
      key => AppEnv.newWindow({ windowKey: key, windowType: 'notes' }),
      windowKey,
    );
    return client.window(windowKey);
  };
  // Opened before the installation, to show that the theme also reaches a window that is already
  // running.
  const former = await openWindow('former');
  // The next spare window has to be there already, from before the theme.
  const windowTypes = () =>
    Promise.all(
      client
        .windows()
        .map(each => each.evaluate(() => globalThis.AppEnv?.loadTime && AppEnv.getWindowType())),
    );
  // A window that is still loading gives a falsy value instead of its type, so polling goes on
  // until the spare one is ready.
  await expect.poll(windowTypes).toContain('emptyWindow');
  await install(page, 'downloads/rose');
  for (const each of [page, former, await openWindow('later')]) {
    const paper = () =>
      each.evaluate(() => getComputedStyle(document.querySelector('.sheet')!).backgroundColor);
    // `#fff0f3` from the theme reads back as ff = 255, f0 = 240 and f3 = 243. It is polled because
    // the style may reach a window some time after the installation.
    await expect.poll(paper).toBe('rgb(255, 240, 243)');
  }
});

it('takes over what the person writes into their keymap, and nothing that makes no sense', async () => {
  const page = await start();
  const keysOf = (command: string) =>
    page.evaluate(name => AppEnv.keymaps.getBindingsForCommand(name), command);
  // The binding without any keymap of the person's, to which the last step must return.
  await expect.poll(() => keysOf('core:archive-item')).toEqual(['e']);
  const keymap = join(bed.configDir, 'keymap.json');
  await writeFile(keymap, '{"core:archive-item": "mod+e"}');
  // The person's keys replace the default ones: `mod+e` stands alone, without `e` beside it.
  await expect.poll(() => keysOf('core:archive-item')).toEqual(['mod+e']);
  await writeFile(keymap, '{"core:archive-item": ');
  // The expected keys equal the present ones, so polling would succeed at once and prove nothing.
  // The pause gives the client time to notice the cut-off file before the single look.
  await new Promise(resolve => setTimeout(resolve, 300));
  expect(await keysOf('core:archive-item')).toEqual(['mod+e']);
  // Valid JSON without the command withdraws the person's binding, unlike the cut-off text, which
  // left it in force.
  await writeFile(keymap, '{}');
  await expect.poll(() => keysOf('core:archive-item')).toEqual(['e']);
});
