/*
 * Checks TrayIcon against a tray started on a bus of the test's own, and once against a hand-made
 * watcher that vanishes in the middle of an exchange. Each test begins with a connected desktop
 * and no tray, so the icon has to notice the tray's arrival by itself. Menu choices, clicks and
 * logged errors share one list.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PNG } from 'pngjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startSessionBus, type SessionBus } from '../../testing/session-bus';
import { startTray } from '../../testing/tray';
import { SessionBus as BusConnection } from '../session-bus';
import { DesktopBus } from './desktop-bus';
import { TrayIcon } from './tray-icon';

let folder: string;
let bus: SessionBus;
let desktop: DesktopBus;
let heard: string[];
let icon: TrayIcon;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-tray-'));
  bus = await startSessionBus({ keyring: false });
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', bus.address);
  heard = [];
  desktop = new DesktopBus(message => heard.push(message));
  desktop.open();
  icon = new TrayIcon(desktop, 'quenby.desktop', {
    imagePath: join(folder, 'missing.png'),
    toolTip: '',
    menu: [{ label: 'My_Inbox', click: () => heard.push('inbox') }, 'separator'],
    clicked: () => heard.push('icon'),
  });
});
afterEach(async () => {
  desktop.close();
  vi.unstubAllEnvs();
  await bus.stop();
  await rm(folder, { recursive: true });
});

it('appears in a tray that comes later, and again in the next one', async () => {
  expect(icon.isShown).toBe(false);
  const tray = await startTray(bus.address);
  await vi.waitFor(() => expect(icon.isShown).toBe(true));
  expect(tray.size).toBe(1);
  tray.stop();
  await vi.waitFor(() => expect(icon.isShown).toBe(false));
  const next = await startTray(bus.address);
  await vi.waitFor(() => expect(icon.isShown).toBe(true));
  next.stop();
});

it('is in no tray that has gone while its answer was on the way', async () => {
  // A connection of its own, so that closing it takes away the watcher's name but leaves the
  // icon's connection open.
  const panel = await BusConnection.connect(bus.address);
  const watcher = 'org.kde.StatusNotifierWatcher';
  const gone = vi.fn();
  panel.serve('/StatusNotifierWatcher', {
    [watcher]: {
      properties: () => {
        // Runs after the answer has been returned. The wait then blocks this thread for its full
        // 200 ms, since nothing wakes it, so the icon cannot handle the answer before the loss of
        // the owner is also waiting to be read.
        setImmediate(() => {
          panel.close();
          // Both are there when we look again.
          Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200);
          gone();
        });
        return { IsStatusNotifierHostRegistered: ['b', true] };
      },
      methods: { RegisterStatusNotifierItem: { run: () => {} } },
    },
  });
  await panel.takeName(watcher);
  await vi.waitFor(() => expect(gone).toHaveBeenCalled());
  // The icon starts out as not shown, so a check made at once would prove nothing. The pause gives
  // a late, wrong change time to appear.
  await new Promise(resolve => setTimeout(resolve, 100));
  expect(icon.isShown).toBe(false);
});

it('shows its picture and answers every question of the panel', async () => {
  const tray = await startTray(bus.address);
  await vi.waitFor(() => expect(icon.isShown).toBe(true));
  // The image path from beforeEach names a file that was never written, which must give an empty
  // list and not an error.
  expect(await tray.read('IconPixmap')).toEqual([]);

  const picture = new PNG({ width: 1, height: 2 });
  picture.data = Buffer.from([1, 2, 3, 4, 5, 6, 7, 8]);
  await writeFile(join(folder, 'icon.png'), PNG.sync.write(picture));
  icon.setImage(join(folder, 'icon.png'));
  icon.setToolTip('2 unread messages');
  const [[width, height, pixels]] = await tray.read('IconPixmap');
  // The file holds red, green, blue, alpha; the panel gets alpha first. So 1, 2, 3, 4 becomes 4,
  // 1, 2, 3, and the second pixel 8, 5, 6, 7.
  expect([width, height, ...pixels]).toEqual([1, 2, 4, 1, 2, 3, 8, 5, 6, 7]);
  expect((await tray.read('ToolTip'))[2]).toBe('2 unread messages');
  await expect(tray.read('XAyatanaLabel')).rejects.toThrow('no such property');
  tray.stop();
});

it('does what is chosen in its menu, and on a click', async () => {
  const tray = await startTray(bus.address);
  await vi.waitFor(() => expect(icon.isShown).toBe(true));
  // In such menus a single underscore marks an access key, so a literal one is doubled. The
  // separator has an empty label.
  expect(await tray.menu()).toEqual(['My__Inbox', '']);
  await tray.choose('My__Inbox');
  await tray.click();
  expect(heard).toEqual(['inbox', 'icon']);
  tray.stop();
});
