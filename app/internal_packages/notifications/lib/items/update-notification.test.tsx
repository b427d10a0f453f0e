// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../../testing/render';
import { UpdateNotification } from './update-notification';

/**
 * Vitest lifts the mock factories above the imports, so what they share with the tests has to be
 * made in vi.hoisted.
 */
const { system } = vi.hoisted(() => ({
  system: { update: null as object | null, send: vi.fn(), announce: () => {} },
}));
vi.mock('quenby-component-kit', () => import('../../../../src/components/notification'));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/intl')),
  DOWNLOAD_SITE: 'https://updates.example/',
  Platform: {
    appBridge: { getAvailableUpdate: () => system.update },
    ipcBridge: { send: system.send },
  },
}));

// Each test gets no update and a new savedState, so nothing that one test stores there reaches the
// next.
beforeEach(() => {
  system.update = null;
  vi.stubGlobal('AppEnv', {
    savedState: {},
    // Keeps the component's callback, so that a test can announce a release by calling it.
    onUpdateAvailable(callback: () => void) {
      system.announce = callback;
      return { dispose() {} };
    },
  });
});
afterEach(() => {
  removeRendered();
  vi.unstubAllGlobals();
});

const text = () => document.body.textContent.replace(/\s+/g, ' ').trim();

// "Quenby 2.0" loses the program's name and shows as (2.0). Without a version the placeholder
// becomes empty, and text() closes the gap that it leaves.
it.each([
  [{ releaseVersion: 'Quenby 2.0', releaseNotes: null }, 'available (2.0) Restart to Update'],
  [
    { releaseVersion: '2.0', releaseNotes: 'manual-download' },
    'Get it from updates.exampleDownload Now',
  ],
  [{}, 'is available Restart to Update'],
])('offers %j', (update, expected) => {
  system.update = update;
  render(<UpdateNotification />);
  expect(text()).toContain(expected);
});

it('appears when a release is announced, and goes when it is dismissed', () => {
  render(<UpdateNotification />);
  expect(text()).toBe('');
  system.update = { releaseVersion: '2.0' };
  act(() => system.announce());
  // The component passes one action of its own, which comes first; the second button is there
  // because of isDismissable.
  const [install, dismiss] = document.querySelectorAll<HTMLElement>('.action');
  act(() => install!.click());
  expect(system.send).toHaveBeenCalledWith('command', 'application:install-update');
  act(() => dismiss!.click());
  // The same release is announced once more: a dismissed notice must not come back for it.
  act(() => system.announce());
  expect(text()).toBe('');
});
