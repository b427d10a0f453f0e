/*
 * Drives Notifications through a DesktopBus against a notification service that the tests start
 * and stop themselves. A call to show waits for the connection attempt begun in beforeEach, so
 * tests need no wait of their own before it. What the service signals comes back as callbacks that
 * write into one list, and tests compare its exact content and order.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startNotificationService } from '../../testing/notification-service';
import { startSessionBus, type SessionBus } from '../../testing/session-bus';
import type { NotificationOptions } from '../contract';
import { DesktopBus } from './desktop-bus';
import { Notifications } from './notifications';

let bus: SessionBus;
let desktop: DesktopBus;
let notifications: Notifications;
let heard: string[];

beforeEach(async () => {
  bus = await startSessionBus({ keyring: false });
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', bus.address);
  heard = [];
  // Logged errors land in the same list as the events, so an exact comparison fails on them too.
  desktop = new DesktopBus(message => heard.push(message));
  notifications = new Notifications(desktop, 'quenby.desktop', () => 'Open');
  desktop.open();
});
afterEach(async () => {
  desktop.close();
  vi.unstubAllEnvs();
  await bus.stop();
});

const show = (options: Partial<NotificationOptions> = {}) =>
  notifications.show(
    { title: 'Ann', body: 'Lunch', ...options },
    {
      clicked: () => heard.push('clicked'),
      closed: () => heard.push('closed'),
      replied: () => heard.push('replied'),
      pressed: () => heard.push('pressed'),
      failed: () => heard.push('failed'),
    },
  );

it('shows a text of strangers as it was written', async () => {
  const service = await startNotificationService(bus.address);
  const texts = { title: 'A & <b>C</b>\0', body: '<a href="http://x">1 & 2</a>' };
  await show({ ...texts, icon: '/icon.png', urgency: 'critical', timeoutType: 'never' });
  // Only the body is escaped; the title just loses its zero character. Here critical becomes 2 and
  // never becomes 0.
  expect(service.shown).toMatchObject([
    {
      title: 'A & <b>C</b>',
      body: '&lt;a href="http://x"&gt;1 &amp; 2&lt;/a&gt;',
      icon: '/icon.png',
      actions: ['default', 'Open'],
      hints: { 'desktop-entry': 'quenby', 'suppress-sound': true, urgency: 2 },
      timeout: 0,
    },
  ]);
  service.stop();

  const plain = await startNotificationService(bus.address, { capabilities: ['body'] });
  // The abilities of the first service stay cached until the change of owner arrives, so an early
  // call may still escape the body. Hence the repeated showing.
  await vi.waitFor(async () => {
    await show(texts);
    expect(plain.shown.at(-1)).toMatchObject({ body: texts.body, actions: [] });
  });
  plain.stop();
});

it.each(['click first', 'closing first'] as const)(
  'reports a click before the closing, when the service says: %s',
  async order => {
    const service = await startNotificationService(bus.address);
    await show();
    // When the closing comes first, the click must still find its events: they are forgotten, and
    // closed is called, only 300 ms after NotificationClosed.
    service.click(service.shown[0]!.id, order);
    await vi.waitFor(() => expect(heard).toEqual(['clicked', 'closed']));
    service.stop();
  },
);

it('takes a notification away, and knows when the service took all of them with it', async () => {
  const service = await startNotificationService(bus.address);
  const one = await show();
  await show();
  one!.close();
  await vi.waitFor(() => expect(heard).toEqual(['closed']));
  expect(service.shown).toHaveLength(1);
  // Nobody asks to close the second one: its service loses the name, and forgetAll reports it as
  // closed.
  service.stop();
  await vi.waitFor(() => expect(heard).toEqual(['closed', 'closed']));
});

it('does without a service, and takes up one that comes later', async () => {
  expect(await show()).toBeNull();
  expect(await notifications.isInhibited()).toBeUndefined();
  const service = await startNotificationService(bus.address);
  // The failed question for capabilities has left the cache, so this call asks again.
  expect(await show()).not.toBeNull();
  expect(await notifications.isInhibited()).toBeUndefined();
  service.isInhibited = true;
  expect(await notifications.isInhibited()).toBe(true);
  service.stop();
});

it('takes all of them away at the end of the program', async () => {
  const service = await startNotificationService(bus.address);
  await show();
  await show();
  // Waits for the service's answers, so the list can be checked right after. Closing the
  // connection first would cut these calls off.
  await notifications.closeAll();
  desktop.close();
  expect(service.shown).toEqual([]);
  service.stop();
});
