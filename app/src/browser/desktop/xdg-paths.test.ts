/*
 * Checks xdgPaths against plain environment objects and a given home folder, and desktopNameOf
 * against small package descriptions. Only tmpdir() comes from the machine that runs the tests.
 */
import { tmpdir } from 'node:os';
import { expect, it } from 'vitest';
import { desktopNameOf } from './package-description';
import { xdgPaths } from './xdg-paths';

it('has the usual folders when nothing is set', () => {
  expect(xdgPaths({}, '/home/ann')).toEqual({
    config: ['/home/ann/.config', '/etc/xdg'],
    data: ['/home/ann/.local/share', '/usr/local/share', '/usr/share'],
    icons: [
      '/home/ann/.local/share/icons',
      '/home/ann/.local/share/pixmaps',
      '/usr/local/share/icons',
      '/usr/local/share/pixmaps',
      '/usr/share/icons',
      '/usr/share/pixmaps',
      '/home/ann/.icons',
      tmpdir(),
    ],
  });
});

it('takes absolute folders, each once', () => {
  const environment = {
    XDG_CONFIG_HOME: 'relative',
    XDG_CONFIG_DIRS: '',
    XDG_DATA_HOME: '/own',
    XDG_DATA_DIRS: '/shared::relative:/own:/shared',
  };
  // 'relative' is no absolute path, so the usual folder takes its place, and an empty
  // XDG_CONFIG_DIRS counts as unset. Of the shared data folders, the empty and the relative part
  // drop out, and /own and the second /shared are there already.
  expect(xdgPaths(environment, '/home/ann')).toMatchObject({
    config: ['/home/ann/.config', '/etc/xdg'],
    data: ['/own', '/shared'],
  });
});

it.each([
  [{ name: 'quenby' }, 'quenby.desktop'],
  [{ name: 'quenby', desktopName: 'org.quenby.desktop' }, 'org.quenby.desktop'],
  [{}, 'Quenby.desktop'],
])('%j is known to the desktop as %s', (description, name) => {
  expect(desktopNameOf(description)).toBe(name);
});
