import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { HostTaskbar, HostWindow, TaskbarTask } from '../../../../host/contract';
import { createBadgeIcon } from './taskbar-badge';
import { WindowsTaskbarManager } from './windows-taskbar-manager';

let tasks: readonly TaskbarTask[];
let done: unknown[][];
let mainWindow: HostWindow | null;
let setCount: (count: number) => unknown;
let manager: WindowsTaskbarManager;

beforeEach(() => {
  vi.useFakeTimers();
  done = [];
  mainWindow = { state: { isFocused: false } } as HostWindow;
  const taskbar: HostTaskbar = {
    setTasks: given => (tasks = given),
    setOverlay: (_window, overlay) => done.push([overlay?.description, overlay?.pixels]),
    flash: (_window, isFlashing) => done.push([isFlashing]),
  };
  manager = new WindowsTaskbarManager(taskbar, {
    host: {
      onPage: (_channel, handler) => (setCount = count => handler({} as HostWindow, count)),
      onPageSync() {},
    },
    getMainWindow: () => mainWindow,
  });
});
afterEach(() => vi.useRealTimers());

it('offers what people start with', () => {
  expect(tasks.map(task => (task === 'separator' ? '' : [task.title, task.argument]))).toEqual([
    ['Compose New Message', 'mailto:'],
    ['Inbox', 'quenby://open-inbox'],
    '',
    ['Preferences', 'quenby://open-preferences'],
  ]);
});

it.each([
  [0, undefined, null],
  [1, '1 unread message', '1'],
  [99, '99 unread messages', '99'],
  [999, '999 unread messages', '99+'],
])('shows %i as %s', async (count, description, text) => {
  await setCount(count);
  expect(done).toEqual([[description, text ? createBadgeIcon(text) : undefined]]);
  mainWindow = null;
  await setCount(count);
  expect(done).toHaveLength(1);
});

it('draws its number on a disc with a soft edge', () => {
  const badge = createBadgeIcon('1');
  const pixel = (x: number, y: number) => [...badge.subarray((y * 16 + x) * 4).subarray(0, 4)];
  expect([pixel(0, 0), pixel(0, 7), pixel(5, 0)]).toEqual([
    [0, 0, 0, 0],
    [0xff, 0x79, 0x29, 251],
    [0xff, 0x79, 0x29, 152],
  ]);
  const isWhite = (x: number, y: number) => pixel(x, y).every(part => part === 0xff);
  const rows = [6, 7, 8, 9, 10].map(y =>
    [6, 7, 8, 9, 10].map(x => (isWhite(x, y) ? '#' : '.')).join(''),
  );
  expect(rows).toEqual(['..#..', '.##..', '..#..', '..#..', '.###.']);
});

it('flashes until five seconds after the last request, but not for who is there', () => {
  manager.flashFrame();
  vi.advanceTimersByTime(3000);
  manager.flashFrame();
  vi.advanceTimersByTime(4999);
  expect(done).toEqual([[true], [true]]);
  vi.advanceTimersByTime(1);
  expect(done).toEqual([[true], [true], [false]]);
  mainWindow = { state: { isFocused: true } } as HostWindow;
  manager.flashFrame();
  expect(done).toHaveLength(3);
});
