import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { Client } from '../../../testing/client';
import { makeClientBed, type ClientBed } from '../../../testing/client-bed';
import type * as QuenbyExports from '../global/quenby-exports';

declare global {
  /** Put into the page by the package below. */
  var hub: typeof QuenbyExports;
}

vi.setConfig({ testTimeout: 60_000 });

/** A package that puts its own columns in place of the mailbox's, and a theme that changes one colour. */
const FILES = {
  'columns/package.json': JSON.stringify({
    name: 'columns',
    main: 'main.js',
    syncInit: true,
    engines: { quenby: '*' },
    windowTypes: { default: true, notes: true },
  }),
  'columns/main.js': `
    const hub = require('quenby-exports');
    const { React, ComponentRegistry, WorkspaceStore } = hub;
    const named = (displayName, containerStyles, text = displayName) =>
      Object.assign(() => React.createElement('button', null, text), { displayName, containerStyles });
    exports.activate = () => {
      window.hub = hub;
      if (!AppEnv.isMainWindow()) return;
      const columns = ['Folders', 'Threads', 'Message', 'Contact'];
      WorkspaceStore.defineSheet('Threads', { root: true }, { split: columns, list: ['Threads'] });
      WorkspaceStore.defineSheet('Open', {}, { list: ['Message'] });
      const { Folders, Threads, Message, Contact } = WorkspaceStore.Location;
      const put = (component, location) => ComponentRegistry.register(component, { location });
      put(named('Folder names', { minWidth: 165, maxWidth: 250 }), Folders);
      put(named('Thread names', { minWidth: 250, maxWidth: 500 }), Threads);
      put(named('Text', { minWidth: 300 }), Message);
      put(named('Address', { minWidth: 200, maxWidth: 200 }), Contact);
      put(named('Put away'), Message.Toolbar);
      put(named('Write to them'), Contact.Toolbar);
    };
    exports.deactivate = () => {};`,
  'rose/package.json': JSON.stringify({ name: 'rose', theme: 'ui', engines: { quenby: '*' } }),
  'rose/styles/theme-colors.less': `@import 'base/theme-colors'; @paper: #fff0f3;`,
};

let bed: ClientBed;
let client: Client;
let main: Page;

beforeAll(async () => {
  bed = await makeClientBed({ theme: 'ui-light', workspace: { mode: 'split' } });
  for (const [path, text] of Object.entries(FILES)) {
    const file = join(bed.configDir, 'packages', path);
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, text);
  }
  client = await bed.start();
  main = await client.window('default');
});
afterAll(() => bed.remove());

const column = (name: string) => main.locator(`.column-${name}`);
const toolbar = (name: string) => main.locator(`.toolbar-${name}`);
const placeOf = async (name: string, element = column(name)) => {
  const { x, width } = (await element.boundingBox())!;
  return [x, width].map(Math.round);
};
const widthOf = async (name: string) => (await placeOf(name))[1]!;

it('keeps every toolbar above its column, while columns are dragged and hidden', async () => {
  const aligned = async (names: readonly string[]) => {
    for (const name of names) {
      const place = await placeOf(name);
      await expect.poll(() => placeOf(name, toolbar(name))).toEqual(place);
    }
  };
  const all = ['Folders', 'Threads', 'Message', 'Contact'];
  await main.evaluate(() => {
    AppEnv.setSize(1200, 700);
    hub.Actions.selectRootSheet(hub.WorkspaceStore.Sheet.Threads!);
  });
  await main.waitForFunction(() => innerWidth === 1200);
  await aligned(all);
  expect(await widthOf('Contact')).toBe(200);

  for (const [zoom, widthOnScreen] of [
    [1.1, 330],
    [1, 320],
  ] as const) {
    await main.evaluate(to => void AppEnv.config.set('core.workspace.interfaceZoom', to), zoom);
    const [x, width] = await placeOf('Threads');
    await main.mouse.move(x! + width!, 300);
    await main.mouse.down();
    await main.mouse.move(x! + widthOnScreen, 300, { steps: 4 });
    await main.mouse.up();
    expect(await widthOf('Threads')).toBe(widthOnScreen);
    await aligned(all);
  }
  expect(await main.evaluate(() => AppEnv.getColumnWidth('Threads'))).toBe(320);

  const toggleContact = () =>
    main.evaluate(() => {
      const { Actions, WorkspaceStore } = hub;
      Actions.toggleWorkspaceLocationHidden(WorkspaceStore.Location.Contact!);
    });
  await toggleContact();
  await column('Contact').waitFor({ state: 'detached' });
  expect(await main.getByRole('button', { name: 'Write to them' }).count()).toBe(0);
  await aligned(all.slice(0, 3));
  await toggleContact();
});

it('leads back from a sheet that lies on top, which alone can be used', async () => {
  await main.evaluate(() => AppEnv.commands.dispatch('navigation:list-mode-off'));
  await main.evaluate(() => hub.Actions.pushSheet(hub.WorkspaceStore.Sheet.Open!));
  await column('Message').waitFor();
  const threads = main.getByRole('button', { name: 'Thread names' });
  const takesFocus = () =>
    threads.evaluate(button => {
      button.focus();
      return document.activeElement === button;
    });
  expect(await takesFocus()).toBe(false);
  await main.getByRole('button', { name: 'All Mail' }).click();
  await column('Message').waitFor({ state: 'detached' });
  expect(await takesFocus()).toBe(true);
});

it('does without a toolbar button that fails', async () => {
  await main.evaluate(() => {
    const { ComponentRegistry, WorkspaceStore } = hub;
    const Faulty = () => {
      throw new Error('This button is faulty');
    };
    Faulty.displayName = 'Faulty';
    ComponentRegistry.register(Faulty, { location: WorkspaceStore.Location.Threads!.Toolbar });
  });
  const menu = toolbar('Threads').getByRole('button', { name: 'Application menu' });
  await main.waitForTimeout(200);
  expect(await menu.isVisible()).toBe(true);
  expect(await main.getByText('This button is faulty').isVisible()).toBe(false);
});

it('changes the theme of all windows, also to one that replaces a single colour', async () => {
  await main.evaluate(() => AppEnv.newWindow({ windowType: 'notes', windowKey: 'notes' }));
  const notes = await client.window('notes');
  const look = (page: Page) =>
    page.evaluate(() => [
      [...document.body.classList].filter(name => name.startsWith('theme-')).join(' '),
      getComputedStyle(document.querySelector('.sheet')!).backgroundColor,
      document.querySelectorAll('managed-styles style[priority="1"]').length,
    ]);
  await expect.poll(() => look(notes)).toEqual(['theme-ui-light', 'rgb(255, 255, 255)', 0]);

  await notes.evaluate(() => AppEnv.themes.setActiveTheme('rose'));
  for (const page of [main, notes]) {
    await expect
      .poll(() => look(page))
      .toEqual(['theme-ui-light theme-rose', 'rgb(255, 240, 243)', 1]);
  }
  await main.evaluate(() => AppEnv.themes.setActiveTheme('nobody-has-this-one'));
  await expect.poll(() => look(notes)).toEqual(['theme-ui-light', 'rgb(255, 255, 255)', 0]);
});
