/*
 * Drives a running client through its pages, and checks which windows open, hide, close and come
 * back. The tests share one bed and one tray, and a client for as long as it lives: `beforeEach`
 * starts another only when the last has exited. Windows and settings that one test leaves behind
 * are therefore there for the next, and the order of the tests matters. Most steps send a message
 * from a page and then poll, because sending doesn't wait for the effect.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import {
  attachToClient,
  killChromium,
  press,
  spawnClient,
  type Client,
} from '../../../testing/client';
import { makeClientBed, type ClientBed } from '../../../testing/client-bed';
import { startTray, type Tray } from '../../../testing/tray';
import type { LoadSettings } from '../environment/load-settings';
import type {} from '../global/app-env';
import type { HostState } from '../platform/host-page';

// Longer than any single wait below, the longest of which is 20 seconds, so that a wait that fails
// can report itself before the test runs out of time.
vi.setConfig({ testTimeout: 60_000 });

let bed: ClientBed;
let client: Client;
/**
 * Set again by the tests that crash this page or kill Chromium, so that later ones go on with the
 * living page.
 */
let main: Page;

let tray: Tray;

beforeAll(async () => {
  bed = await makeClientBed();
  tray = await startTray(bed.busAddress);
});
// Either may be unset when `beforeAll` has failed halfway. The bed goes last, since the tray was
// started on its bus.
afterAll(async () => {
  tray?.stop();
  await bed?.remove();
});
beforeEach(async () => {
  // `exitCode` is null while the process runs. Before the first test there is no client, the
  // comparison is with `undefined`, and one is started.
  if (client?.process.exitCode === null) return;
  client = await bed.start();
  main = await client.window('default');
  await shows(main, true);
});

/**
 * `evaluate` hands a single value to the page, hence the one array for name and arguments.
 */
const send = (page: Page, channel: string, ...args: unknown[]) =>
  page.evaluate(([name, rest]) => window.quenbyHost!.send(name, ...rest), [channel, args] as const);
/**
 * Reads the file instead of asking the client, which proves that a setting has really been saved.
 */
const settingsInFile = async () =>
  JSON.parse(await readFile(join(bed.configDir, 'config.json'), 'utf8'))['*'];
const stateOf = (page: Page): Promise<HostState> => page.evaluate(() => window.quenbyHost!.state);
const settingsOf = (page: Page): Promise<LoadSettings> =>
  page.evaluate(() => window.quenbyHost!.boot.loadSettings) as Promise<any>;
/** Waits until the window is in sight, or out of it. */
const shows = (page: Page, isVisible: boolean) =>
  expect
    .poll(async () => (await stateOf(page)).window.isVisible, { timeout: 15_000 })
    .toBe(isVisible);
const until = (condition: () => unknown) =>
  expect.poll(condition, { timeout: 15_000 }).toBeTruthy();
const reload = async (page: Page) => {
  // A property of `window` goes with its document, so once the mark is missing the new page is
  // there.
  await page.evaluate(() => ((window as any).isOld = true));
  await send(page, 'call-webcontents-method', 'reload');
  // Asking can fail while one document gives way to the next; that counts as not yet.
  await until(() => page.evaluate(() => !('isOld' in window)).catch(() => false));
};
/** The tool takes a page that has once crashed for lost. Only a new connection finds it alive. */
const mainWindowAgain = () =>
  vi.waitFor(
    async () => {
      const { windows } = await attachToClient(bed.configDir, client);
      const page = windows().find(each => each.url().includes('=default'))!;
      // Throws when no page was found or the page cannot answer, and `waitFor` then connects again
      // after 300 ms.
      await stateOf(page);
      return page;
    },
    { timeout: 20_000, interval: 300 },
  );
const crash = async (page: Page) => {
  const session = await page.context().newCDPSession(page);
  // Not awaited: the page that should answer is the one that crashes, and a failure of the command
  // is no surprise either.
  void session.send('Page.crash').catch(() => {});
};
/**
 * Gives `undefined` in the time between the use of one spare window and the making of the next.
 */
const spare = () => client.windows().find(page => page.url().includes('emptyWindow'));

it('opens a composer in the spare window, and prepares the next', async () => {
  await until(spare);
  const before = spare()!;
  // The mark survives only if this very document becomes the composer, without loading again.
  await before.evaluate(() => ((window as any).isSpare = true));
  const options = { windowKey: 'composer-1', windowType: 'composer', width: 700, height: 500 };
  // `resourcePath` and `frame` are not among the options left to pages. If `frame: true` came
  // through, it would differ from the default here and rule out the spare window.
  await send(main, 'new-window', { ...options, resourcePath: '/etc', frame: true });
  const composer = await client.window('composer-1');
  await shows(composer, true);
  expect(await composer.evaluate(() => (window as any).isSpare)).toBe(true);
  expect((await stateOf(composer)).window.bounds).toMatchObject({ width: 700, height: 500 });
  // A spare window has to exist and be another than the first, which is the composer by now.
  await until(() => spare() && spare() !== before);

  // Asked for again, it only comes forward; and a reload begins with the new settings.
  const count = client.windows().length;
  await send(main, 'new-window', options);
  await reload(composer);
  expect(await settingsOf(composer)).toMatchObject({
    windowType: 'composer',
    frame: false,
    resourcePath: bed.options.program,
  });
  expect(client.windows().length).toBe(count);
  await send(composer, 'call-window-method', 'close'); // not for pages to call
  await composer.evaluate(() => window.close());
  await until(() => composer.isClosed());
});

it('hides the main window on closing, and shows it when it is asked for again', async () => {
  await vi.waitUntil(() => tray.size > 0);
  // The main window has `neverClose`, so the manager prevents the closing and hides it instead.
  await main.evaluate(() => window.close());
  await shows(main, false);
  // A second start with a link leaves the main window hidden, while one without arguments brings
  // it back. Each is awaited to its end before the window is looked at.
  const withLink = spawnClient({ ...bed.options, args: ['mailto:ann@example.com'] });
  await withLink.ended;
  expect((await stateOf(main)).window.isVisible).toBe(false);
  await spawnClient(bed.options).ended;
  await shows(main, true);

  await tray.click();
  await shows(main, false);
  await tray.choose('Open Inbox');
  await shows(main, true);
});

it('closes account setup when the main window has taken over', async () => {
  await send(main, 'command', 'application:add-account', {
    existingAccountJSON: { id: 'a', settings: { imap_host: 'x', imap_password: 'secret' } },
  });
  const setup = await client.window('onboarding');
  // After the reload, the settings read below are those with which a fresh page boots.
  await reload(setup);
  const { title, windowProps } = await settingsOf(setup);
  expect(title).toBe('Add Account');
  // `toEqual` fails on additional keys, so this also proves that `imap_password` has not been
  // handed to the page.
  expect(windowProps).toEqual({
    addingAccount: true,
    existingAccountJSON: { id: 'a', settings: { imap_host: 'x' } },
  });
  // The manager closes this window from `waitForLoad` of the main window, so that there is
  // something else to see first.
  await send(setup, 'account-setup-successful');
  await until(() => setup.isClosed());
});

it('fills the window of the tasks at once', async () => {
  await send(main, 'command', 'application:show-tasks');
  const tasks = await client.window('tasks');
  // The inner array is truthy even as `[false]`. The wait thus ends as soon as the window has its
  // type, and the value tells whether the package was active at that moment, not some time later.
  const isFilled = await tasks.waitForFunction(
    () =>
      globalThis.AppEnv?.getWindowType() === 'tasks' && [
        AppEnv.packages.isPackageActive('tasks-pane'),
      ],
  );
  expect(await isFilled.jsonValue()).toEqual([true]);
});

it('shows at once all that stands above a message in a window of its own', async () => {
  const options = { windowType: 'thread-popout', windowKey: 'thread-t' };
  await send(main, 'new-window', options);
  const popout = await client.window(options.windowKey);
  // An empty list is truthy too, so the names are those at the first moment of the window's new
  // type. A package that came later would be missing.
  const active = await popout.waitForFunction(
    () =>
      globalThis.AppEnv?.getWindowType() === 'thread-popout' &&
      AppEnv.packages.getActivePackages().map(({ name }) => name),
  );
  const inOrder = ['message-autoload-images', 'events', 'unsubscribe'];
  const names = (await active.jsonValue()) as string[];
  // Filtering keeps the order of the list, so one comparison checks both that all three are there
  // and how they follow each other.
  expect(names.filter(name => inOrder.includes(name))).toEqual(inOrder);
  await popout.close();
});

it('passes messages on between windows, but not back to their sender', async () => {
  await send(main, 'command', 'application:show-tasks');
  const tasks = await client.window('tasks');
  // Nothing else could move or close it, since the desktop draws no frame around it.
  expect(await settingsOf(tasks)).toMatchObject({ frame: false, toolbar: true });
  // Both pages must listen before the first message is sent, or it would be lost to them.
  for (const page of [main, tasks]) {
    await page.evaluate(() => {
      const heard: unknown[] = ((window as any).heard = []);
      // The engines and windows of this client have messages of their own.
      const isOurs = (text: unknown) =>
        ['nobody', 'lines', 'action', 'task'].includes(text as string);
      for (const channel of ['action-bridge-message', 'drovan-bridge-message']) {
        window.quenbyHost!.on(channel, text => isOurs(text) && heard.push(text));
      }
    });
  }
  // The main window is the default one: 'nobody' would only return to its sender, and 'lines'
  // reaches the tasks alone. From the tasks, 'action' goes to all and 'task' to the default
  // window, so the main window hears both and the tasks neither.
  await send(main, 'action-bridge-rebroadcast-to-default', 'nobody');
  await send(main, 'drovan-bridge-rebroadcast-to-all', 'lines');
  await send(tasks, 'action-bridge-rebroadcast-to-all', 'action');
  await send(tasks, 'action-bridge-rebroadcast-to-default', 'task');
  const heardBy = (page: Page) => page.evaluate(() => (window as any).heard);
  await expect.poll(() => heardBy(main)).toEqual(['action', 'task']);
  await expect.poll(() => heardBy(tasks)).toEqual(['lines']);
});

it('does what is chosen in the menu that a page has drawn', async () => {
  await send(main, 'call-window-method', 'focus');
  await main.evaluate(() => {
    const submenu = [{ label: 'New Account', command: 'application:add-account' }];
    AppEnv.menu.add([{ label: 'Own', submenu }]);
  });
  const itemInMenu = async () => {
    const menus = (await main.evaluate(() =>
      window.quenbyHost!.sendSync('application-menu:items'),
    )) as any[];
    return menus.find(({ label }) => label === 'Own')?.submenu[0];
  };
  // The page adds its menu without waiting for the host, so the item is polled for until the host
  // lists it.
  await until(itemInMenu);
  // The choice is made by the number in the host's own list, which the page didn't give and has to
  // read back.
  await send(main, 'application-menu:choose', (await itemInMenu()).number);
  await shows(await client.window('onboarding'), true);
});

it('asks before it starts anew with settings that have no account', async () => {
  await send(main, 'command', 'application:toggle-dev');
  // Cancelled, so that the same client goes on for the tests that follow.
  await press(await client.dialog('Start Quenby with debug settings?'), 'Cancel');
});

it('asks about a crashed window, and loads the main window again without asking', async () => {
  await send(main, 'command', 'application:show-tasks');
  const tasks = await client.window('tasks');
  await shows(tasks, true);
  await crash(tasks);
  await press(await client.dialog('Quenby has crashed'), 'Close Window');
  await until(() => tasks.isClosed());

  // Unlike the tasks, the main window gets no dialog to press here: it has to return by itself.
  await crash(main);
  main = await mainWindowAgain();
  await shows(main, true);
});

it('returns to the usual theme when one is broken and the person agrees', async () => {
  const report = async (sheet: string, detail: string) =>
    send(main, 'encountered-theme-error', { message: `${sheet} cannot be read`, detail });
  // While the page is busy, the question gets a window of its own.
  const question = (text: string) =>
    Promise.any([
      main
        .getByText(text)
        .waitFor()
        .then(() => main),
      client.dialog(text),
    ]);
  await report('One', 'line 3');
  // Whichever page shows the text first is returned, since the button has to be pressed in that
  // one.
  const first = await question('One cannot be read');
  // The same mistake breaks all sheets, and is told once.
  await report('Two', 'line 3');
  await press(first, 'Continue');
  await report('Three', 'line 4');
  const next = await question(' cannot be read');
  expect(await next.getByText(/ cannot be read/).innerText()).toMatch(/^Three/);
  await press(next, 'Reset Theme');
  // Polled, because the file may be written only some time after the button is pressed.
  await until(async () => (await settingsInFile()).core.theme === '');
});

it('comes back with its main window and what is being written when Chromium is killed', async () => {
  await killChromium(client);
  await until(() => main.isClosed());
  main = await mainWindowAgain();
  await shows(main, true);
  const { page } = await attachToClient(bed.configDir, client);
  // This test opens no composer itself. It needs one that an earlier test has left open, and
  // closes it at the end.
  const composer = await page(({ search }) => search.includes('composer-'));
  await composer.evaluate(() => window.close());
  await until(() => composer.isClosed());
});

it('lets every page finish before the last window closed ends the program', async () => {
  // Chromium asks no page that has just been loaded.
  await until(() => main.evaluate(() => navigator.userActivation.hasBeenActive));
  await main.evaluate(() => {
    const host = window.quenbyHost!;
    // Without the tray nobody could find the hidden program again, so closing the window is to end
    // it.
    host.sendSync('config:set-raw-value', 'core.workspace.systemTray', false);
    // Returning false holds the unloading back until `done` is called. The 700 ms leave a program
    // that doesn't wait enough time to end before the draft is set.
    host.onPrepareUnload(done => {
      setTimeout(() => {
        host.sendSync('config:set-raw-value', 'draft', 'saved');
        done();
      }, 700);
      return false;
    });
    window.close();
  });
  // Only after the process has ended does the file show what was saved in time.
  expect(await client.ended).toBe(0);
  expect((await settingsInFile()).draft).toBe('saved');
});
