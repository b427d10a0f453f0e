import { afterEach, expect, it, vi } from 'vitest';
import { localeForPath } from './locale-of-paths';

afterEach(() => vi.unstubAllEnvs());

it.each([
  ['/home/renée', 'C', 'C.UTF-8'],
  ['/home/renée', 'fr_FR.not-installed', 'C.UTF-8'],
  ['/home/renée', 'C.UTF-8', undefined],
  ['/home/ann', 'C', undefined],
])('lets Chromium read the path %s in the locale %s', (path, locale, expected) => {
  vi.stubEnv('LC_ALL', locale);
  expect(localeForPath(path).LC_ALL).toBe(expected);
});
