// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { APIError } from '../flux/errors';
import { Message } from '../flux/models/message';
import { MetadataComposerToggleButton } from './metadata-composer-toggle-button';

// Stands in for the request module, with 0 as the one status that counts as a timeout.
vi.mock('../flux/quenby-api-request', () => ({
  QuenbyAPIRequest: { TimeoutErrorCodes: [0] },
}));

const settings = new Map<string, unknown>();
const appEnv = {
  config: {
    // Reads and writes go to the map above, so tests can set a choice beforehand and look at it
    // afterwards.
    get: (path: string) => settings.get(path),
    set: (path: string, value: unknown) => settings.set(path, value),
  },
  reportError: vi.fn(),
  showErrorDialog: vi.fn(),
};
const DEFAULT_ON = 'plugins.counter.defaultOn';
const ON = { count: 0, seen: [] };

let draft: Message;
let fails: Error | null;
const addPluginMetadata = vi.fn((pluginId: string, value: object | null) => {
  // Throws before the draft is replaced, so a failed change leaves it as it was.
  if (fails) throw fails;
  // Puts a changed copy in place of the draft. A mounted button shows it only once `button()` is
  // drawn again with the new one.
  draft = draft.clone().directlyAttachMetadata(pluginId, value);
});

const button = () => (
  <MetadataComposerToggleButton
    pluginId="counter"
    pluginName="Counting"
    metadataEnabledValue={ON}
    errorMessage={({ message }) => `No counting: ${message}`}
    draft={draft as never}
    session={{ changes: { addPluginMetadata } } as never}
  />
);
const label = (container: HTMLElement) => container.querySelector('button')!.title;
const press = (container: HTMLElement) => act(() => container.querySelector('button')!.click());

beforeEach(() => {
  vi.stubGlobal('AppEnv', appEnv);
  vi.clearAllMocks();
  settings.clear();
  // Without this the button would turn the plug-in on as soon as it is mounted, since a missing
  // setting counts as on.
  settings.set(DEFAULT_ON, false);
  draft = new Message({ draft: true });
  fails = null;
});
afterEach(removeRendered);

it('turns a plug-in on and off, and begins the next draft in the same way', () => {
  const { container, draw } = render(button());
  expect([label(container), addPluginMetadata.mock.calls]).toEqual(['Enable Counting', []]);
  press(container);
  draw(button());
  expect([label(container), settings.get(DEFAULT_ON)]).toEqual(['Disable Counting', true]);

  draft = new Message({ draft: true });
  // The first press stored `true`, so mounting with a fresh draft turns the plug-in on without a
  // click.
  const next = render(button());
  next.draw(button());
  expect(label(next.container)).toBe('Disable Counting');
  press(next.container);
  expect(draft.metadataForPluginId('counter')).toBe(null);
  expect(settings.get(DEFAULT_ON)).toBe(false);
});

// Extra keys such as `token` do not matter, but each expected key must be equal: a `count` of 2
// instead of 0 reads as off.
it.each([
  ['with what the plug-in adds', { ...ON, token: 't' }, 'Disable Counting'],
  ['after the first result', { ...ON, count: 2 }, 'Enable Counting'],
])('recognises its value %s', (_, value, expected) => {
  draft.directlyAttachMetadata('counter', value);
  expect(label(render(button()).container)).toBe(expected);
});

it.each([
  [Object.assign(new APIError('Gone'), { statusCode: 0 }), 'Offline', 0],
  [new Error('Broken'), 'Error', 1],
])('says why it stays off: %s', (error, title, reports) => {
  fails = error;
  press(render(button()).container);
  const message = `No counting: ${error.message}`;
  // Status 0 is titled as offline and not reported; the plain error is reported once. The press
  // had stored `true`, and the failure sets it back to `false`.
  expect(appEnv.showErrorDialog.mock.calls).toEqual([[{ title, message }]]);
  expect(appEnv.reportError).toHaveBeenCalledTimes(reports);
  expect(settings.get(DEFAULT_ON)).toBe(false);
});
