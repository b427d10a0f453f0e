import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';
import { Message } from '../../flux/models/message';

let page: PageInProcess;
let tracking: typeof import('./tracking-settings');

beforeAll(async () => {
  page = await PageInProcess.open({});
  tracking = await import('./tracking-settings');
});
afterAll(async () => {
  await page.close();
  await removePagePrograms();
});

it.each([
  ['allowed and signed in', true, { id: 'ann' }, true],
  ['not allowed', false, { id: 'ann' }, false],
  ['not signed in', true, null, false],
])('tracks only for people who want it and are signed in: %s', (_, isOn, identity, expected) => {
  page.config.set('core.composing.readReceipts', isOn);
  page.config.set('identity', identity);
  expect(tracking.trackingAvailable('open-tracking')).toBe(expected);
  expect(tracking.trackingAvailable('constructor')).toBe(false);

  const draft = new Message({ draft: true }).directlyAttachMetadata('open-tracking', { a: 1 });
  expect(tracking.draftHasTracking(draft)).toBe(expected);
  draft.plaintext = true;
  expect(tracking.draftHasTracking(draft)).toBe(false);
  expect(tracking.draftHasTracking(new Message({ draft: true }))).toBe(false);
});

it('takes over a former choice once, and never against a newer one', () => {
  const migrate = () => tracking.migrateTrackingSetting('link-tracking');
  const setting = 'core.composing.linkTracking';
  migrate();
  expect(page.config.get(setting)).toBe(false);

  page.config.set('plugins.link-tracking.defaultOn', true);
  migrate();
  expect(page.config.get(setting)).toBe(true);

  page.config.set(setting, false);
  migrate();
  expect(page.config.get(setting)).toBe(false);
});

it.each([
  ['{"token":"secret"}', true],
  ['{"emailAddress":"ann@example.org"}', false],
  ['null', false],
  ['{"token"', false],
])('finds %s in the browser', (stored, isPresent) => {
  vi.stubGlobal('window', { quenbyHost: { boot: { platform: 'browser' } } });
  vi.stubGlobal('localStorage', { getItem: () => stored });
  expect(tracking.hasTrackingIdentity()).toBe(isPresent);
});
