// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../../testing/render';
import { DefaultMailClientItem } from './default-mail-client-item';

/**
 * Vitest moves vi.mock to the top of the module, so what its factory uses is hoisted along with
 * it.
 */
const { system } = vi.hoisted(() => ({ system: { failure: null as Error | null } }));
vi.mock('quenby-exports', () => ({
  localized: (text: string) => text,
  DefaultClientHelper: class {
    available = () => true;
    /**
     * Never answers, so the checkbox stays off until the click.
     */
    isRegisteredForURLScheme() {}
    registerForURLScheme(_scheme: string, callback: (error: Error | null) => void) {
      callback(system.failure);
    }
  },
}));
afterEach(() => {
  removeRendered();
  vi.unstubAllGlobals();
});

it.each([
  [null, true, 0],
  [new Error('quenby.desktop is not installed'), false, 1],
])('after %s shows whether it is the default: %s', (failure, isDefault, boxes) => {
  system.failure = failure;
  const showErrorDialog = vi.fn();
  vi.stubGlobal('AppEnv', { showErrorDialog });
  const { container } = render(<DefaultMailClientItem />);
  const checkbox = container.querySelector('input')!;
  act(() => checkbox.click());
  // The click turns it on at once, and a failure turns it off again and shows one dialog.
  expect([checkbox.checked, showErrorDialog.mock.calls.length]).toEqual([isDefault, boxes]);
});
