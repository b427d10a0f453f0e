// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { BrowserThemes, storedFlavour } from './browser-themes';

// With undefined, setActiveTheme falls back to an empty name, which lacks "dark" and so ends as
// light; "My Dark One" matches because case is ignored.
it.each([
  ['ui-light', 'light', '#f3f1ed'],
  ['My Dark One', 'dark', '#16171b'],
  [undefined, 'light', '#f3f1ed'],
])('shows the theme "%s" as the %s look, also around the page', (name, flavour, colour) => {
  document.head.innerHTML = '<meta name="theme-color"><link id="quenby-theme" rel="stylesheet">';
  const themes = new BrowserThemes();
  const tell = vi.fn();
  themes.onDidChangeActiveThemes(tell);
  themes.setActiveTheme(name);
  expect(storedFlavour()).toBe(flavour);
  expect(document.querySelector('link')!.href).toContain(`app-styles-${flavour}`);
  expect(document.querySelector('meta')!.content).toBe(colour);
  // Until its styles are there, the page has the former colours.
  expect(tell).not.toHaveBeenCalled();
  // The listeners hang on the link's load event, so the test fires it by hand instead of waiting
  // for a real style sheet.
  document.querySelector('link')!.dispatchEvent(new Event('load'));
  expect(tell).toHaveBeenCalledOnce();
});
