import { EventEmitter } from 'node:events';
import { expect, it, vi } from 'vitest';
import { askAboutBrokenPage } from './broken-pages';
import type { QuenbyWindow } from './quenby-window';

it.each([
  { page: 'boots', isLoaded: false, isQuitting: false, asks: false, goes: false },
  { page: 'keeps the program from ending', isLoaded: false, isQuitting: true, goes: true },
  { page: 'has been worked in', isLoaded: true, isQuitting: true, asks: true, goes: false },
])('a page that stands still and $page', ({ isLoaded, isQuitting, asks = false, goes }) => {
  const hostWindow = new EventEmitter();
  const window = { hostWindow, isLoaded: () => isLoaded, destroy: vi.fn() };
  const messageBox = vi.fn(() => new Promise<never>(() => {}));
  const host = { isQuitting, dialogs: { messageBox } } as unknown as Parameters<
    typeof askAboutBrokenPage
  >[1];
  askAboutBrokenPage(window as unknown as QuenbyWindow, host, false);
  hostWindow.emit('unresponsive');
  expect(messageBox).toHaveBeenCalledTimes(asks ? 1 : 0);
  expect(window.destroy).toHaveBeenCalledTimes(goes ? 1 : 0);
});
