// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../../testing/render';
import { configSchema } from '../../../../src/config/config-schema';
import { initializeLocalization } from '../../../../src/intl';
import { PreferencesGeneral } from './preferences-general';

/**
 * Hoisted because the mock below reads it; an object, so that a test can change its field.
 */
const service = vi.hoisted(() => ({ isThere: true }));
vi.mock('quenby-exports', async () => ({
  // A getter, so the value is looked up at each access. A plain property would keep what held when
  // the mock was made, and changing the field would have no effect.
  get HAS_HOSTED_SERVICE() {
    return service.isThere;
  },
  ...(await import('../../../../src/intl')),
  Platform: await import('../../../../src/platform/current-platform'),
  AccountStore: {
    listen: () => () => {},
    accounts: () => [{ id: 'a', me: () => 'Ann <ann@example.com>' }],
  },
  DefaultClientHelper: class {},
  SystemStartService: class {},
  forgetSilencedWarnings() {},
}));
vi.mock('quenby-component-kit', async () => import('../../../../src/components/use-stores'));

/**
 * Backs the config below and is shared by the tests. Writing to it redraws nothing, so a test that
 * changes a setting has to draw the page again.
 */
const settings: Record<string, unknown> = {};
const config = {
  get: (key: string) => settings[key],
  set: (key: string, value: unknown) => ((settings[key] = value), true),
} as any;

// Sets the scene of a browser: it can register protocol handlers, has a service worker, and has
// not been asked about notifications yet. The languages on offer are limited to German and
// English.
beforeEach(() => {
  initializeLocalization({ systemLocale: 'en-US', chosen: '', codes: ['de', 'en'], texts: {} });
  settings['core.notifications.enabled'] = true;
  Object.assign(navigator, { registerProtocolHandler: vi.fn(), serviceWorker: {} });
  vi.stubGlobal('Notification', { permission: 'default' });
  vi.stubGlobal('quenbyHost', { boot: { platform: 'a browser' } });
});
afterEach(() => {
  removeRendered();
  vi.unstubAllGlobals();
});

const page = () => (
  <PreferencesGeneral config={config} configSchema={configSchema().properties!.core!} />
);
const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map(element => element.textContent);
/**
 * The text must match exactly. A name that no button has makes the test fail here.
 */
const press = (name: string) =>
  act(async () =>
    [...document.querySelectorAll('button')]
      .find(({ textContent }) => textContent === name)!
      .click(),
  );

it('shows in a browser only what means something there', () => {
  render(page());
  // The exact list also proves an absence: the page has a section for attachments, but its heading
  // must not appear in a browser.
  expect(textsOf('h6')).toEqual([
    'Workspace',
    'Interface Language',
    'Reading',
    'Composing',
    'Sending',
    'Notifications',
    'Local Data',
  ]);
  const labels = textsOf('label').join();
  expect(labels).not.toMatch(/tray|important markers|repeated opens|badge|Spellcheck language/);
  expect(labels).toContain('Use 24-hour clock');
  // Those that have texts here, and no account but the person's own.
  expect(textsOf('optgroup option')).toEqual(['English', 'German']);
  // The choice for sending starts with the selected account, followed by the one account of the
  // mocked store.
  expect(textsOf('select[id$=ForSend] option')).toEqual([
    'Selected Account',
    'Ann <ann@example.com>',
  ]);
});

// The spelling check has to be there in both runs, while the labels in the loop have to come and
// go with the service.
it.each([true, false])('offers what the hosted service does if there is one: %s', isThere => {
  service.isThere = isThere;
  render(page());
  const labels = textsOf('label').join();
  expect(labels).toContain('Check messages for spelling');
  for (const label of [
    ...['read receipts', 'link tracking', 'for grammar', 'Grammar check language'],
    'when unsnoozing',
  ]) {
    expect(labels.includes(label), label).toBe(isThere);
  }
});

it('offers notifications of the browser while notifications are wanted', async () => {
  // Plays a person who refuses: the permission turns to 'denied' before the promise rejects, so
  // the page finds the new state when it handles the error.
  const enablePush = vi.fn(async () => {
    vi.stubGlobal('Notification', { permission: 'denied' });
    throw new Error('The person said no');
  });
  vi.stubGlobal('__quenby', { enablePush });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { container, draw } = render(page());
  await press('Enable new mail notifications');
  expect(enablePush).toHaveBeenCalledOnce();
  expect(container.textContent).toContain('Notifications are blocked for this site.');
  // The permission is still denied at this point. The notice has to vanish just because
  // notifications are no longer wanted.
  settings['core.notifications.enabled'] = false;
  draw(page());
  expect(container.textContent).not.toContain('Notifications are blocked for this site.');
});
