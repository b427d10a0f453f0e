/*
 * Checks `OpenPlaces.check` against a table of access, path and expected answer. One instance,
 * with two chosen places, serves all rows.
 */
import { expect, it } from 'vitest';
import { OpenPlaces, type Access } from './open-places';

const places = new OpenPlaces({
  configDirPath: '/home/ann/.config/Quenby',
  resourcePath: '/opt/quenby',
  temporaryPath: '/tmp/quenby-x',
});
// A chosen name without an ending. For `report.pdf` the rest after it is `.pdf`, which passes; for
// `reports` the rest is `s`, without a dot, which doesn't.
places.allow('/home/ann/Downloads/report');
// `allow` resolves the path, so the slash at the end is dropped before anything is compared.
places.allow('/home/ann/Pictures/');

const CONFIG = '/home/ann/.config/Quenby';

it.each<[Access, string, boolean]>([
  ['write', `${CONFIG}/files/ab/cd/photo.jpg`, true],
  ['write', `${CONFIG}/keymap.json`, true],
  ['read', `${CONFIG}/config.json`, true],
  // These have one writer each, and it isn't a page.
  ['write', `${CONFIG}/config.json`, false],
  ['write', `${CONFIG}/larchfield.db-wal`, false],
  ['write', CONFIG, false],
  ['read', `${CONFIG}/browser/Default/Cookies`, false],
  ['read', `${CONFIG}/files/../../../.ssh/id_rsa`, false],
  ['read', '/home/ann/.config/Quenby-dev/config.json', false],
  ['read', '/opt/quenby/static/index.html', true],
  ['write', '/opt/quenby/static/index.html', false],
  ['write', '/tmp/quenby-x/a', true],
  ['read', '/tmp/other', false],
  ['write', '/home/ann/Pictures/2024/a.jpg', true],
  // The usual ending is added to a chosen name that has none.
  ['write', '/home/ann/Downloads/report.pdf', true],
  ['write', '/home/ann/Downloads/reports', false],
  ['write', '/home/ann/Downloads/report.pdf/../../.bashrc', false],
  ['read', 'relative.txt', false],
])('lets a page %s %s: %s', (access, path, isOpen) => {
  // The open rows are in plain form already, so they must come back unchanged.
  if (isOpen) expect(places.check(path, access)).toBe(path);
  else expect(() => places.check(path, access)).toThrow('EACCES');
});
