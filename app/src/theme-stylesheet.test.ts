// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { applyBrowserThemeClass, themeStylesheetHref } from './theme-stylesheet';

afterEach(() => vi.unstubAllGlobals());

it.each([
  ['light', '42', './app-styles-light.css?v=42'],
  ['sepia', undefined, './app-styles-dark.css'],
])('finds the styles of "%s" in the build %s', (theme, stamp, address) => {
  vi.stubGlobal('__QUENBY_BUILD__', stamp);
  expect(themeStylesheetHref(theme)).toBe(address);
});

it('marks the page with its one look', () => {
  document.body.className = 'platform-browser theme-ui-light';
  applyBrowserThemeClass('dark');
  expect(document.body.className).toBe('platform-browser theme-ui-dark');
});
