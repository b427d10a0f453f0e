import { beforeEach, expect, it, vi } from 'vitest';
import type { TrayIconOptions } from '../../../../host/contract';
import { SystemTrayManager } from './system-tray-manager';

let done: unknown[][];
let given: TrayIconOptions;
let isWanted: boolean | undefined;
let change: (setting: { newValue: unknown }) => void;
let visible: object[];
let open: object[];

beforeEach(() => {
  done = [];
  isWanted = undefined;
  visible = [];
});

function managerOn(platform: string) {
  return new SystemTrayManager(platform, {
    host: {
      createTrayIcon(options) {
        done.push(['create']);
        given = options;
        return {
          isShown: true,
          setImage: path => done.push(['image', path]),
          setToolTip: text => done.push(['tip', text]),
          ...(platform !== 'linux' && { destroy: () => done.push(['destroy']) }),
        };
      },
    },
    options: { resourcePath: '/opt' },
    config: {
      get: name => (name === 'core.workspace.systemTray' ? isWanted : undefined),
      onDidChange: (_name, callback) => (change = callback),
    },
    windowManager: {
      getVisibleWindows: () => visible as never,
      getOpenWindows: () => open as never,
    },
    systemAccentWatcher: { getDarkMode: () => false },
    emit: command => done.push([command]),
  });
}

const switchTo = (value: boolean) => {
  isWanted = value;
  change({ newValue: value });
};

it.each([
  ['linux', [['create']], false],
  ['win32', [['create'], ['destroy'], ['create']], false],
])('on %s, switched off and on again: %j', (platform, steps, isInReachWithout) => {
  const manager = managerOn(platform);
  switchTo(false);
  expect(manager.isInReach).toBe(isInReachWithout);
  switchTo(true);
  expect(manager.isInReach).toBe(true);
  expect(done).toEqual(steps);
});

it('begins with what it has been told while there was no icon', () => {
  isWanted = false;
  const manager = managerOn('win32');
  manager.updateTraySettings('/unread.png', '3');
  switchTo(true);
  expect(given).toMatchObject({ imagePath: '/unread.png', toolTip: '3 unread messages' });
  manager.updateTraySettings('/unread.png', '4');
  manager.updateTraySettings('/unread.png', '4');
  expect(done).toEqual([['create'], ['tip', '4 unread messages']]);
});

it('shows mail on Linux until it knows better', () => {
  managerOn('linux');
  expect(given.imagePath).toMatch('/opt/internal_packages/system-tray/assets/linux/');
  expect(given.toolTip).toBe('');
});

it.each([
  ['linux', ['Open Inbox', 'New Message', 'Preferences', '', 'Quit Quenby']],
  ['win32', ['New Message', 'Preferences', '', 'Quit Quenby']],
])('has a menu on %s: %j', (platform, labels) => {
  managerOn(platform);
  expect(given.menu.map(item => (item === 'separator' ? '' : item.label))).toEqual(labels);
});

it('hides all windows on a click, and shows them again on the next', () => {
  managerOn('linux');
  const [hide, show] = [vi.fn(), vi.fn()];
  const window = (isMinimized = false) => ({ hide, show, isMinimized: () => isMinimized });
  const [main, composer, closed, minimized] = [window(), window(), window(), window(true)];
  visible = [main, composer, closed, minimized];
  given.clicked();
  expect(hide).toHaveBeenCalledTimes(3);
  visible = [minimized];
  open = [main, composer, minimized];
  given.clicked();
  expect(done.at(-1)).toEqual(['application:show-main-window']);
  expect(show).toHaveBeenCalledTimes(2);
  expect(hide).toHaveBeenCalledTimes(3);
});
