import { expect, it } from 'vitest';
import { trayImagePath } from './tray-image-path';

it.each([
  ['linux', {}, 'Full-UnreadItems'],
  ['linux', { isDark: () => true }, 'Full-UnreadItems-dark'],
  ['linux', { currentDesktop: 'ubuntu:GNOME' }, 'Full-UnreadItems-dark'],
  ['linux', { currentDesktop: 'unity', theme: 'light' }, 'Full-UnreadItems'],
  ['linux', { currentDesktop: 'KDE', theme: 'dark' }, 'Full-UnreadItems-dark'],
  ['win32', { theme: 'dark' }, 'Full-UnreadItems'],
  ['win32', { isDark: () => true }, 'Full-UnreadItems-dark'],
  ['darwin', { isDark: () => true }, 'Full-UnreadItems'],
])('on %s with %j it is %s', (platform, surroundings, name) => {
  const path = trayImagePath('Full-UnreadItems', {
    ...{ platform, resourcePath: '/opt', isDark: () => false },
    ...surroundings,
  });
  expect(path).toBe(
    `/opt/internal_packages/system-tray/assets/${platform}/MenuItem-Inbox-${name}.png`,
  );
});
