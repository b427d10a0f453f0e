import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SystemTrayIconStore } from './system-tray-icon-store';

const { counts, told, listeners } = vi.hoisted(() => ({
  counts: { unread: 0, total: 0 },
  told: [] as unknown[][],
  listeners: new Map<string, () => void>(),
}));

vi.mock('quenby-exports', () => ({
  BadgeStore: {
    unread: () => counts.unread,
    total: () => counts.total,
    listen(callback: () => void) {
      listeners.set('counts', callback);
      return () => listeners.delete('counts');
    },
  },
  Platform: {
    ipcBridge: {
      send: (_channel: string, ...args: unknown[]) => told.push(args),
      on: (channel: string, listener: () => void) => listeners.set(channel, listener),
      removeListener: (channel: string) => listeners.delete(channel),
    },
  },
  TrayImages: {
    inboxZeroIcon: () => 'empty',
    inboxFullIcon: () => 'mail',
    inboxFullUnreadIcon: () => 'unread',
    inboxFullNewIcon: () => 'new',
  },
}));

let style: string | undefined;
let store: SystemTrayIconStore;
const happen = (name: string) => listeners.get(name)!();

beforeEach(() => {
  told.length = 0;
  const config = {
    get: () => style,
    onDidChange(name: string, callback: () => void) {
      listeners.set(name, callback);
      return { dispose: () => listeners.delete(name) };
    },
  };
  vi.stubGlobal('AppEnv', { config });
  vi.stubGlobal('window', {
    addEventListener: (name: string, listener: () => void) => listeners.set(name, listener),
    removeEventListener: (name: string) => listeners.delete(name),
  });
  store = new SystemTrayIconStore();
});
afterEach(() => vi.unstubAllGlobals());

it.each([
  [undefined, 3, 0, 'empty'],
  ['blue', 0, 8, 'mail'],
  [undefined, 3, 8, 'unread'],
  ['red', 3, 8, 'unread'],
  ['none', 3, 8, 'mail'],
])('style %s with %i unread of %i messages: %s', (chosen, unread, total, icon) => {
  style = chosen;
  Object.assign(counts, { unread, total });
  store.activate();
  expect(told).toEqual([[icon, String(unread)]]);
});

it('is red for what comes while nobody looks, and follows its settings at once', () => {
  style = 'red';
  Object.assign(counts, { unread: 1234, total: 2000 });
  store.activate();
  happen('browser-window-blur');
  happen('counts');
  happen('browser-window-focus');
  happen('browser-window-hide');
  style = 'blue';
  happen('core.workspace.trayIconStyle');
  happen('core.workspace.traySystemTheme');
  happen('system-dark-mode-changed');
  expect(told).toHaveLength(6);
  expect(told.map(([icon]) => icon).slice(0, 4)).toEqual(['unread', 'new', 'unread', 'unread']);
  expect(told[0]![1]).toBe((1234).toLocaleString());
  store.deactivate();
  expect([...listeners]).toEqual([]);
});
