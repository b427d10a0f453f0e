// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../../testing/render';
import { DefaultClientNotification } from './default-client-notification';

/**
 * Vitest moves the mock factories above the imports, so what they use has to be hoisted with them.
 * The tests steer the stubbed helper through system.
 */
const { system, showMessageBox } = vi.hoisted(() => ({
  system: { isDefault: false as boolean | Error, failure: null as Error | null, asked: [''] },
  showMessageBox: vi.fn(),
}));
vi.mock('quenby-component-kit', () => import('../../../../src/components/notification'));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/intl')),
  Platform: { dialogBridge: { showMessageBox } },
  DefaultClientHelper: class {
    /**
     * Answers within the call, so no test has to wait for it.
     */
    isRegisteredForURLScheme(_scheme: string, callback: (answer: boolean | Error) => void) {
      callback(system.isDefault);
    }
    /**
     * Notes the scheme before it gives the outcome, where null means success.
     */
    registerForURLScheme(scheme: string, callback: (error: Error | null) => void) {
      system.asked.push(scheme);
      callback(system.failure);
    }
  },
}));

const reportError = vi.fn();
/** Gives the names of the buttons. */
function show(isDefault: boolean | Error, isAnswered?: boolean, failure: Error | null = null) {
  // Emptied for each banner, so that asked holds only what this one registers.
  Object.assign(system, { isDefault, failure, asked: [] });
  let stored = isAnswered;
  // Does nothing until the component subscribes. From then on set passes each new value through
  // it, which is how an answer takes the banner down.
  let tell = (_change: { newValue: unknown }) => {};
  const config = {
    get: () => stored,
    set(_key: string, newValue: boolean) {
      stored = newValue;
      tell({ newValue });
    },
    onDidChange(_key: string, callback: typeof tell) {
      tell = callback;
      return { dispose() {} };
    },
  };
  vi.stubGlobal('AppEnv', { config, reportError, savedState: {} });
  render(<DefaultClientNotification />);
  return buttons().map(({ textContent }) => textContent);
}
/**
 * Looked up anew on each call, since a press may remove the buttons.
 */
const buttons = () => [...document.querySelectorAll<HTMLElement>('.action')];
const press = (index: number) => act(() => buttons()[index]!.click());

afterEach(() => {
  removeRendered();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

// Both undefined and false leave the offer standing; only a stored true ends it.
it.each([
  ['another program opens mail links', false, undefined, ['Yes', 'No']],
  ['nobody knows who does', new Error('no tool'), false, ['Yes', 'No']],
  ['this one does', true, undefined, []],
  ['the person has answered', false, true, []],
])('when %s', (_case, isDefault, isAnswered, expected) => {
  expect(show(isDefault, isAnswered)).toEqual(expected);
});

it('takes either answer once and for all', () => {
  show(false);
  // Index 1 is "No": nothing is registered, yet the banner goes. Index 0, pressed further down, is
  // "Yes" and registers mailto once.
  press(1);
  expect([system.asked, buttons()]).toEqual([[], []]);
  removeRendered();
  show(false);
  press(0);
  expect([system.asked, buttons()]).toEqual([['mailto'], []]);
});

// A missing xdg-mime is something the person can mend, so it brings up a box. Other failures only
// reach the log.
it.each([
  ['xdg-mime: not found', 1, 0],
  ['quenby.desktop is not installed', 0, 1],
])('after "%s" shows %i box and %i line in the log', (message, boxes, lines) => {
  show(false, undefined, new Error(message));
  press(0);
  expect([showMessageBox.mock.calls.length, reportError.mock.calls.length]).toEqual([boxes, lines]);
});
