/*
 * Checks what `askAboutBrokenPage` does when a page hangs or its process is gone. Plain event
 * emitters stand in for the host's windows, and each test attaches the handler first and then
 * emits the event that it is about.
 */
import { EventEmitter } from 'node:events';
import { expect, it, vi } from 'vitest';
import type { DesktopHost } from '../../../host/contract';
import { askAboutBrokenPage } from './broken-pages';
import type { QuenbyWindow } from './quenby-window';

// A hanging page leads to a question only once it has loaded. One that has not loaded is left
// alone, or destroyed without asking if the program is quitting.
it.each([
  { page: 'boots', isLoaded: false, isQuitting: false, asks: false, goes: false },
  { page: 'keeps the program from ending', isLoaded: false, isQuitting: true, goes: true },
  { page: 'has been worked in', isLoaded: true, isQuitting: true, asks: true, goes: false },
])('a page that stands still and $page', ({ isLoaded, isQuitting, asks = false, goes }) => {
  const hostWindow = new EventEmitter();
  const window = { hostWindow, isLoaded: () => isLoaded, destroy: vi.fn() };
  // Never settles, so the question stays open and no answer can cause the `destroy` that is
  // counted below.
  const messageBox = vi.fn(() => new Promise<never>(() => {}));
  const host = { isQuitting, dialogs: { messageBox } } as unknown as DesktopHost;
  const options = { host, devMode: false, givenUp() {} };
  askAboutBrokenPage(window as unknown as QuenbyWindow, options);
  hostWindow.emit('unresponsive');
  expect(messageBox).toHaveBeenCalledTimes(asks ? 1 : 0);
  expect(window.destroy).toHaveBeenCalledTimes(goes ? 1 : 0);
});

it.each(['responsive', 'page-gone', 'closed'])(
  'the question about a page that stands still goes when the page is %s',
  event => {
    const hostWindow = new EventEmitter();
    const window = { hostWindow, isLoaded: () => true, destroy() {} };
    const messageBox = vi.fn((..._args: unknown[]) => new Promise<never>(() => {}));
    const host = { dialogs: { messageBox } } as unknown as DesktopHost;
    const options = { host, devMode: false, givenUp() {} };
    askAboutBrokenPage(window as unknown as QuenbyWindow, options);
    hostWindow.emit('unresponsive');
    // The third argument of the message box is the signal that withdraws the question.
    const until = messageBox.mock.calls[0]![2] as AbortSignal;
    expect(until.aborted).toBe(false);
    hostWindow.emit(event, 'killed');
    expect(until.aborted).toBe(true);
  },
);

// `becomes` names the method that must be called; the other fields are spread onto the fake
// window.
it.each([
  { which: 'the main window, which the others need', neverClose: true, becomes: 'reload' },
  { which: 'a composer', isForWriting: true, becomes: 'reload' },
  { which: 'any other window', becomes: 'destroy' },
] as const)('when the system has killed the page of $which', ({ becomes, ...kind }) => {
  const hostWindow = new EventEmitter();
  const window = { hostWindow, ...kind, destroy: vi.fn(), reload: vi.fn() };
  // Has no `messageBox`, as these cases are decided without a question.
  const host = { dialogs: {} } as DesktopHost;
  askAboutBrokenPage(window as unknown as QuenbyWindow, { host, devMode: false, givenUp() {} });
  hostWindow.emit('page-gone', 'killed');
  expect(window[becomes]).toHaveBeenCalledOnce();
  expect(window[becomes === 'reload' ? 'destroy' : 'reload']).not.toHaveBeenCalled();
});
