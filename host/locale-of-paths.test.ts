/*
 * Runs the system's `locale` program under stubbed variables: without UTF-8 the result is
 * `C.UTF-8`, with one missing part it is the locale of `LANG`, and otherwise nothing is set.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { localeOfPaths } from './locale-of-paths';

afterEach(() => vi.unstubAllEnvs());

it.each([
  [{ LANG: 'C' }, 'C.UTF-8'],
  [{ LANG: 'fr_FR.not-installed' }, 'C.UTF-8'],
  [{ LANG: 'C.utf8', LC_TIME: 'fr_FR.not-installed' }, 'C.utf8'],
  [{ LANG: 'C.utf8', LC_TIME: 'C' }, undefined],
])('lets Chromium read names with accents in the locale %j', (locale, expected) => {
  const others = { LC_ALL: '', LC_CTYPE: '', LC_TIME: '' };
  for (const [name, value] of Object.entries({ ...others, ...locale })) vi.stubEnv(name, value);
  expect(localeOfPaths().LC_ALL).toBe(expected);
});
