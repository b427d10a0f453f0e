// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { applyBrowserLocalizations } from './intl';
import { applyBrowserThemeClass, themeStylesheetHref } from './theme-stylesheet';

afterEach(() => vi.unstubAllGlobals());

// Each theme except "light" gets the dark sheet, as "sepia" does here; an undefined stamp counts
// as none, so no "?v=" follows.
it.each([
  ['light', 'en', '42', './app-styles-light.css?v=42'],
  ['sepia', 'de', undefined, './app-styles-dark.css'],
  ['light', 'ar', '42', './app-styles-light-rtl.css?v=42'],
])('finds the styles of "%s" for "%s" in the build %s', (theme, language, stamp, address) => {
  vi.stubGlobal('__QUENBY_BUILD__', stamp);
  // The address is composed from `isRTL` at the time of the call, so the language has to be
  // applied first.
  applyBrowserLocalizations(language);
  expect(themeStylesheetHref(theme)).toBe(address);
});

it('marks the page with its one look', () => {
  document.body.className = 'platform-browser theme-ui-light';
  applyBrowserThemeClass('dark');
  expect(document.body.className).toBe('platform-browser theme-ui-dark');
});
