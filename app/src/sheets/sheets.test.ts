import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import {
  CONFIG_WITH_ACCOUNT,
  buildClient,
  startClient,
  type BuiltClient,
  type Client,
} from '../../../testing/client';
import { startDisplay, type TestDisplay } from '../../../testing/display';
import type * as QuenbyExports from '../global/quenby-exports';

declare global {
  /** Put into the page by the package below. */
  var hub: typeof QuenbyExports;
}

vi.setConfig({ testTimeout: 60_000 });

/** A package with something in every column, and a theme that changes one colour. */
const FILES = {
  'columns/package.json': JSON.stringify({
    name: 'columns',
    main: 'main.js',
    syncInit: true,
    engines: { quenby: '*' },
    windowTypes: { default: true, composer: true },
  }),
  'columns/main.js': `
    const hub = require('quenby-exports');
    const { React, ComponentRegistry, WorkspaceStore } = hub;
    const named = (displayName, containerStyles, text = displayName) =>
      Object.assign(() => React.createElement('button', null, text), { displayName, containerStyles });
    exports.activate = () => {
      window.hub = hub;
      const { RootSidebar, ThreadList, MessageList, MessageListSidebar } = WorkspaceStore.Location;
      const put = (component, location) => ComponentRegistry.register(component, { location });
      if (!AppEnv.isMainWindow()) return;
      put(named('Folders', { minWidth: 165, maxWidth: 250 }), RootSidebar);
      put(named('Threads', { minWidth: 250, maxWidth: 500 }), ThreadList);
      put(named('Message', { minWidth: 300 }), MessageList);
      put(named('Contact', { minWidth: 200, maxWidth: 200 }), MessageListSidebar);
      put(named('Archive'), MessageList.Toolbar);
      put(named('Person'), MessageListSidebar.Toolbar);
    };
    exports.deactivate = () => {};`,
  'rose/package.json': JSON.stringify({ name: 'rose', theme: 'ui', engines: { quenby: '*' } }),
  'rose/styles/theme-colors.less': `@import 'base/theme-colors'; @paper: #fff0f3;`,
};

let program: BuiltClient;
let display: TestDisplay;
let configDir: string;
let client: Client;
let main: Page;

beforeAll(async () => {
  [program, display, configDir] = await Promise.all([
    buildClient(),
    startDisplay(),
    mkdtemp(join(tmpdir(), 'quenby-')),
  ]);
  const config = JSON.parse(CONFIG_WITH_ACCOUNT);
  config['*'].core = { theme: 'ui-light', workspace: { mode: 'split' } };
  await writeFile(join(configDir, 'config.json'), JSON.stringify(config));
  for (const [path, text] of Object.entries(FILES)) {
    const file = join(configDir, 'packages', path);
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, text);
  }
  const env = { DISPLAY: display.name };
  client = await startClient({ program: program.path, configDir, env });
  main = await client.window('default');
});
afterAll(async () => {
  await client?.stop();
  await Promise.all([program?.remove(), display?.stop()]);
  await rm(configDir, { recursive: true, force: true, maxRetries: 5 });
});

const column = (name: string) => main.locator(`.column-${name}`);
const toolbar = (name: string) => main.locator(`.toolbar-${name}`);
const placeOf = async (name: string) => {
  const { x, width } = (await column(name).boundingBox())!;
  return { x, width };
};

it('keeps every toolbar above its column, while columns are dragged and hidden', async () => {
  const aligned = async (names: readonly string[]) => {
    for (const name of names) {
      await expect.poll(async () => toolbar(name).boundingBox()).toMatchObject(await placeOf(name));
    }
  };
  const all = ['RootSidebar', 'ThreadList', 'MessageList', 'MessageListSidebar'];
  await main.evaluate(() => AppEnv.setSize(1200, 700));
  await main.waitForFunction(() => innerWidth === 1200);
  await aligned(all);
  expect((await placeOf('MessageListSidebar')).width).toBe(200);

  const { x, width } = await placeOf('ThreadList');
  await main.mouse.move(x + width, 300);
  await main.mouse.down();
  await main.mouse.move(x + 320, 300, { steps: 4 });
  await main.mouse.up();
  expect((await placeOf('ThreadList')).width).toBe(320);
  expect(await main.evaluate(() => AppEnv.getColumnWidth('ThreadList'))).toBe(320);
  await aligned(all);

  const toggleContact = () =>
    main.evaluate(() => {
      const { Actions, WorkspaceStore } = hub;
      Actions.toggleWorkspaceLocationHidden(WorkspaceStore.Location.MessageListSidebar!);
    });
  await toggleContact();
  await column('MessageListSidebar').waitFor({ state: 'detached' });
  expect(await main.getByRole('button', { name: 'Person' }).count()).toBe(0);
  await aligned(all.slice(0, 3));
  await toggleContact();
});

it('leads back from a sheet that lies on top, which alone can be used', async () => {
  await main.evaluate(() => AppEnv.commands.dispatch('navigation:list-mode-off'));
  await main.evaluate(() => hub.Actions.pushSheet(hub.WorkspaceStore.Sheet.Thread!));
  await column('MessageList').waitFor();
  const threads = main.getByRole('button', { name: 'Threads' });
  const takesFocus = () =>
    threads.evaluate(button => {
      button.focus();
      return document.activeElement === button;
    });
  expect(await takesFocus()).toBe(false);
  await main.getByRole('button', { name: 'All Mail' }).click();
  await column('MessageList').waitFor({ state: 'detached' });
  expect(await takesFocus()).toBe(true);
});

it('changes the theme of all windows, also to one that replaces a single colour', async () => {
  await main.evaluate(() => AppEnv.newWindow({ windowType: 'composer', windowKey: 'composer-1' }));
  const composer = await client.window('composer-1');
  const look = (page: Page) =>
    page.evaluate(() => [
      [...document.body.classList].filter(name => name.startsWith('theme-')).join(' '),
      getComputedStyle(document.querySelector('.sheet')!).backgroundColor,
      document.querySelectorAll('managed-styles style[priority="1"]').length,
    ]);
  await expect.poll(() => look(composer)).toEqual(['theme-ui-light', 'rgb(255, 255, 255)', 0]);

  await composer.evaluate(() => AppEnv.themes.setActiveTheme('rose'));
  for (const page of [main, composer]) {
    await expect
      .poll(() => look(page))
      .toEqual(['theme-ui-light theme-rose', 'rgb(255, 240, 243)', 1]);
  }
  await main.evaluate(() => AppEnv.themes.setActiveTheme('nobody-has-this-one'));
  await expect.poll(() => look(composer)).toEqual(['theme-ui-light', 'rgb(255, 255, 255)', 0]);
});
