/*
 * Runs Appearance from a missing portal to an answering one: the failed first read leaves the
 * defaults, and change signals then update the fields.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startSessionBus, type SessionBus } from '../../testing/session-bus';
import { startSettingsPortal } from '../../testing/settings-portal';
import { Appearance } from './appearance';
import { DesktopBus } from './desktop-bus';

let bus: SessionBus;
let desktop: DesktopBus;

beforeEach(async () => {
  bus = await startSessionBus({ keyring: false });
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', bus.address);
  desktop = new DesktopBus(() => {});
});
afterEach(async () => {
  desktop.close();
  vi.unstubAllEnvs();
  await bus.stop();
});

it('follows the colours of the desktop, also of one that tells them later', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const appearance = new Appearance(desktop);
  desktop.open();
  await vi.waitFor(() => expect(console.warn).toHaveBeenCalled());
  const shown = () => [appearance.isDark, appearance.accentColor];
  expect(shown()).toEqual([false, null]);
  const portal = await startSettingsPortal(bus.address);
  // Each part is scaled by 255 and rounded: 0.5 gives 127.5, then 128, which is 80 in hex. The -1
  // parts further down lie outside 0 to 1 and give null.
  portal.change({ isDark: true, accentColor: [0, 0.5, 1] });
  await vi.waitFor(() => expect(shown()).toEqual([true, '#0080ff']));
  portal.change({ isDark: false, accentColor: [-1, -1, -1] });
  await vi.waitFor(() => expect(shown()).toEqual([false, null]));
  portal.change({ isDark: true });

  // The bus is connected by now, so onConnect hands it over at once, and ReadAll can bring a value
  // set earlier.
  const later = new Appearance(desktop);
  await vi.waitFor(() => expect(later.isDark).toBe(true));
  portal.stop();
  vi.restoreAllMocks();
});
